// Small fixtures that most tests of the plant want.
#pragma once

#include <QStringList>

#include "base/log.h"
#include "support/hex.h"

class TCollectedMessages {
public:
    QStringList Texts;

private:
    TMessageScope scope{[this](const QString& text) { Texts << text; }};
};
