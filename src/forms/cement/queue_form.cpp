#include "forms/cement/queue_form.h"

#include <map>

#include <QListWidget>
#include <QShortcut>

#include "base/ask.h"
#include "base/format.h"
#include "blocks/cement/manager/participant_queue.h"
#include "forms/cement/small_lists.h"

void TFbSequenceProp::Build() {
    for (const TPropsPageId id : {pgFlags, pgRefs}) Page(id).Hide();
    list = new QListWidget;
    list->setDragDropMode(QAbstractItemView::InternalMove);
    connect(list->model(), &QAbstractItemModel::rowsMoved, this, [this] { Guarded([this] { Renumber(); }); });
    for (const auto& [key, by] : {std::pair(Qt::Key_Up, -1), {Qt::Key_Down, 1}})
        new QShortcut(
            Qt::CTRL | key, list, [this, step = by] { MoveCurrent(step); }, Qt::WidgetShortcut);

    TPropsPage& page = Page(pgCommon);
    page.ShownIf = {};
    page.Add(list, true).EnabledIf([this] { return MayReorder(); }).OnRefresh([this] {
        if (QGuiApplication::mouseButtons() == Qt::NoButton) Rebuild();  // else a row may be under way
    });
    page.Add(NewKeysHint(u"Участника можно перетащить мышью или сдвинуть клавишами Ctrl+↑ и Ctrl+↓."_s));
}

int TFbSequenceProp::ParticipantField(QStringView name, int participant) const {
    return FB().TypeInfo().FieldNamed(Format(u"%s%d", name, participant));
}

bool TFbSequenceProp::MayReorder() const {
    return !FB<TFBSequence>().XT && FB().CanOperatorSetField(ParticipantField(u"QueNo", 1));
}

void TFbSequenceProp::Rebuild() {
    const auto value = [this](QStringView name, int n) { return Draft().Value(ParticipantField(name, n)); };
    std::multimap<quint32, int> byPlace;  // equal places keep the order of the participants
    for (int n = 1; n <= int(TFBSequence::Participants); ++n)
        if (value(u"IsPart", n).Raw) byPlace.emplace(value(u"QueNo", n).Raw, n);
    std::vector<TRow> now;
    for (const auto& [place, n] : byPlace) {
        const QString name = value(u"MemberName", n).Text;
        now.push_back({name.trimmed().isEmpty() ? Format(u"<Участник %d>", n) : name, ParticipantField(u"QueNo", n)});
    }
    if (std::exchange(rows, now) == now) return;

    const QVariant current = list->currentItem() ? list->currentItem()->data(Qt::UserRole) : QVariant();
    list->clear();
    for (const auto& [name, field] : rows) {
        auto* item = new QListWidgetItem(name, list);
        item->setData(Qt::UserRole, field);
        if (field == current) list->setCurrentItem(item);
    }
}

void TFbSequenceProp::Renumber() {
    const auto locked = Lock();
    for (int row = 0; row < list->count(); ++row)
        Draft().Store(list->item(row)->data(Qt::UserRole).toInt(), TFieldValue::Of(fdtByte, row + 1));
}

void TFbSequenceProp::MoveCurrent(int by) {
    const int from = list->currentRow(), to = from + by;
    // The model wants the row before which the item is to stand.
    if (from >= 0 && to >= 0 && to < list->count()) list->model()->moveRow({}, from, {}, by > 0 ? to + 1 : to);
}
