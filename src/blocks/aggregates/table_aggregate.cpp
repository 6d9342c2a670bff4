#include "blocks/aggregates/table_aggregate.h"

#include "engine/project.h"

TTypeDesc TTableAgr::Describe() {
    return {{fkAggregate, 256}, fbNoFlags, {F<&TTableAgr::iRow>(u"iRow"_s, u"Индекс активной строки"_s, dtStatus)}};
}

// No row outlives its block: whoever changes the members binds the references anew.
void TTableAgr::InitRefs() {
    TAgr::InitRefs();
    CollectRows();
}

void TTableAgr::Start() {
    CollectRows();
    TAgr::Start();
}

void TTableAgr::CollectRows() {
    rows.clear();
    for (int n = 1; n <= ChildCount(); ++n) {
        TFB* fb = Member(n);
        // The first member that has columns gives the type of the rows.
        const bool row =
            fb && (rows.empty() ? !fb->GetTableRef().empty() : fb->Kind == rows[0]->Kind && fb->Type == rows[0]->Type);
        if (row) rows.push_back(fb);
    }
}

void TTableAgr::Done() {
    rows.clear();
    TAgr::Done();
}

// A table command carries the row in its second byte.
void TTableAgr::ExecCommand(int) {
    if (const quint16 row = Command >> 8 & 0xFF) iRow = row;
    Command &= ~0xFF00;
}

QStringList TTableAgr::RowPaths() const {
    QStringList paths;
    for (const TFB* row : rows) paths << Project()->GetFullFBName(row);
    return paths;
}

QString TTableAgr::RowNames() const {
    QString names;
    for (const TFB* row : rows) {
        const QString comment = row->Comment.trimmed();
        names += (comment.isEmpty() ? row->Name() : comment) + u'/';
    }
    return names;
}
