// The text of a template's query, checked and made ready for binding. A template only reads: a read-only connection
// alone would not see to that, since SQLite still attaches and copies files on one, and PostgreSQL's driver runs a
// second statement, which may end the transaction.
#pragma once

#include <QStringList>

struct TQueryText {
    QString Sql;        // with "?" in place of each ":Name"
    QStringList Names;  // in the order of their places
};

TQueryText ReadQueryText(QStringView text);  // throws EError
