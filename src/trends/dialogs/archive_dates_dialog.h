// Which time an archive trend shall show. The last twenty choices are offered again.
#pragma once

#include <functional>

#include <QDialog>

#include "base/datetime.h"

// Opens the dialog and returns; chosen is called when it ends with OK. The bounds are those that a reader found in
// this folder: without any, EArcError is thrown.
QDialog* ChooseArchiveWindow(QWidget* parent, const QString& folder, TDateRange bounds,
                             std::function<void(TDateRange)> chosen);

// "1 суток  02:05:00", and without the days below one.
QString SpanLengthText(TDateRange span);
