#include "forms/core/commands.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QGroupBox>
#include <QMenu>
#include <QPushButton>

#include "base/ask.h"
#include "base/split.h"

namespace {

constexpr quint32 tableCommandBit = 0x80000000;

// An empty name keeps its place, since the place is the command's number.
QStringList CommandNames(const TFB& fb, TCommandListKind kind) {
    return SplitByChar(fb.CommandList(kind), u';');
}

bool MaskHas(quint16 mask, int bit) {
    return bit < 16 && (mask >> bit & 1);
}

}  // namespace

void BuildFBCommandMenu(QMenu& menu, TPlantAccess& access, TFB& fb) {
    const auto locked = access.Lock();
    const QStringList names = CommandNames(fb, cmdCaptions);
    menu.clear();
    menu.menuAction()->setVisible(!names.isEmpty());
    for (int i = 0; i < names.size(); ++i) {
        if (names[i].isEmpty()) continue;
        const bool asks = MaskHas(fb.SureMenuMask, i);
        QAction* item = menu.addAction(names[i], &access, [&access, &fb, asks, command = i + 1] {
            if (asks && Ask(akConfirm, u"Вы уверены?"_s, anYes | anNo) != anYes) return;
            Guarded([&] { access.Command(fb, command); });
        });
        item->setEnabled(MaskHas(fb.MenuMask, fb.FirstMenuBit() + i));
    }
}

TFbControlProp::TFbControlProp(TPlantAccess& access, TFB& fb) : access(access), fb(fb) {
    (new QVBoxLayout(this))->setContentsMargins({});
    AddList(u" Обычные команды "_s, cmdCaptions);
    AddList(u" Табличные команды "_s, cmdTable);
}

void TFbControlProp::AddList(const QString& title, TCommandListKind kind) {
    const auto locked = access.Lock();
    auto* group = new QGroupBox(title);
    auto* list = new QComboBox;
    auto* execute = new QPushButton(u"Выполнить"_s);
    auto* line = new QHBoxLayout(group);
    line->addWidget(list, 1);
    line->addWidget(execute);
    layout()->addWidget(group);
    list->addItem(u"Нет Команды"_s);
    list->addItems(CommandNames(fb, kind));
    execute->setAutoDefault(false);
    execute->setEnabled(false);
    connect(list, &QComboBox::currentIndexChanged, execute, [execute](int index) { execute->setEnabled(index > 0); });
    connect(execute, &QPushButton::clicked, this,
            [this, list, kind] { Guarded([&] { Execute(kind, list->currentIndex()); }); });
}

void TFbControlProp::Execute(TCommandListKind kind, int command) {
    const auto locked = access.Lock();
    const TFieldInfo* field = kind == cmdTable ? fb.FieldInfoByName(u"Command") : fb.CommandFieldInfo();
    Assert(field);
    if (!fb.CanOperatorSetField(field->Number)) return;
    access.Write(fb, field->Number, {field->Storage, quint32(command) | (kind == cmdTable ? tableCommandBit : 0)});
}
