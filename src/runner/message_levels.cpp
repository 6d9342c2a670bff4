#include "runner/message_levels.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

#include "exchange/messages.h"
#include "exchange/plant_settings.h"

namespace {

struct TOption {
    const char* Name;
    const char16_t* Text;
    bool TPlantSettings::*Setting;
};
constexpr TOption optionRows[] = {
    {"cbxShowOnTop", u"Показывать поверх других окон", &TPlantSettings::ShowOnTop},
    {"cbxAutoPopup", u"Выводить на передний план при \nполучении нового сообщения", &TPlantSettings::AutoPopup},
    {"cbxSetNewPos", u"Устанавливать курсор на вновь \nполученное сообщение", &TPlantSettings::SetNewPos},
    {"cbxEnableBlink", u"Разрешить мигание для активных\nне квитированных сообщений", &TPlantSettings::EnableBlink},
    {"cbxFixedWndPos", u"Фиксировать окно просмотра сообщений", &TPlantSettings::FixedWndPos},
};

bool Has(quint8 mask, int level) {
    return mask >> level & 1;
}
void Put(quint8& mask, int level, bool on) {
    mask = quint8(on ? mask | 1 << level : mask & ~(1 << level));
}

}  // namespace

THighLevel::THighLevel(QWidget* parent)
    : QDialog(parent), showAlerter(new QGroupBox(u" Показывать окно просмотра сообщений "_s)), levelTable(new QWidget) {
    showAlerter->setCheckable(true);
    auto* body = new QVBoxLayout(showAlerter);
    for (size_t i = 0; i < options.size(); ++i) {
        options[i] = new QCheckBox(QString::fromUtf16(optionRows[i].Text));
        options[i]->setObjectName(QLatin1StringView(optionRows[i].Name));
        body->addWidget(options[i]);
    }
    body->addWidget(levelTable);

    auto* table = new QGridLayout(levelTable);
    table->setContentsMargins(0, 8, 0, 0);
    const QString captions[] = {u"Уровень"_s, u"Видимость"_s, u"Звук"_s, u"Циклич.\nзвук"_s};
    for (int column = 0; column < 4; ++column) {
        auto* caption = new QLabel(captions[column]);
        caption->setAlignment(column ? Qt::AlignCenter : Qt::AlignLeft | Qt::AlignVCenter);
        table->addWidget(caption, 0, column);
    }
    table->setColumnStretch(0, 1);
    const auto box = [&](int level, int column, void (THighLevel::*set)(int, bool)) {
        auto* made = new QCheckBox;
        made->setObjectName(QString::number(level));
        table->addWidget(made, level, column, Qt::AlignCenter);
        connect(made, &QCheckBox::clicked, this, [=, this](bool on) { (this->*set)(level, on); });
        return made;
    };
    for (int level = 1; level < MessLevelCount; ++level) {
        table->addWidget(new QLabel(QString::fromUtf16(MessLevelNames[level])), level, 0);
        levels[size_t(level)] = {box(level, 1, &THighLevel::SetVisible), box(level, 2, &THighLevel::SetSound),
                                 box(level, 3, &THighLevel::SetLoop)};
    }
    connect(showAlerter, &QGroupBox::clicked, this, [](bool on) { PlantSettings.ShowAlerter = on; });

    auto* buttons = new QDialogButtonBox;
    buttons->addButton(u"ОК"_s, QDialogButtonBox::AcceptRole);
    buttons->addButton(u"Закрыть"_s, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(showAlerter);
    layout->addWidget(buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
}

void THighLevel::LoadSettings() {
    PlantSettings.ReadAlerterSettings();
    showAlerter->setChecked(PlantSettings.ShowAlerter);
    for (size_t i = 0; i < options.size(); ++i) options[i]->setChecked(PlantSettings.*optionRows[i].Setting);
    for (int level = 1; level < MessLevelCount; ++level) SetVisible(level, Has(PlantSettings.MsgShowMask, level));
}

void THighLevel::SaveSettings() {
    for (size_t i = 0; i < options.size(); ++i) PlantSettings.*optionRows[i].Setting = options[i]->isChecked();
    PlantSettings.WriteAlerterSettings();
}

void THighLevel::CompactLayout() {
    showAlerter->setCheckable(false);
    showAlerter->setTitle({});
    levelTable->hide();
}

void THighLevel::SetVisible(int level, bool on) {
    levels[size_t(level)].Visible->setChecked(on);
    Put(PlantSettings.MsgShowMask, level, on);
    SetSound(level, on && Has(PlantSettings.MsgSoundMask, level));
}

void THighLevel::SetSound(int level, bool on) {
    const auto [visible, sound, loop] = levels[size_t(level)];
    sound->setChecked(on);
    sound->setEnabled(visible->isChecked());
    if (visible->isChecked()) Put(PlantSettings.MsgSoundMask, level, on);
    SetLoop(level, on && Has(PlantSettings.MsgLoopMask, level));
}

void THighLevel::SetLoop(int level, bool on) {
    const auto [visible, sound, loop] = levels[size_t(level)];
    loop->setChecked(on);
    loop->setEnabled(sound->isChecked());
    if (sound->isChecked()) Put(PlantSettings.MsgLoopMask, level, on);
}
