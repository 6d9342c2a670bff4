// Two small choices: the bits of a field, and kinds of fields.
#pragma once

#include <optional>

#include <QStringList>

class QWidget;

// names[i] is that of bit i; a clear bit without a name is not offered. Nothing when the user leaves.
std::optional<quint32> ChooseBits(QWidget* parent, const QString& title, const QStringList& names, quint32 bits);
// Bit k stands for TDataType k; 0 when the user leaves. The choice is kept for the next time.
quint32 SelectAccessKinds(QWidget* parent);
