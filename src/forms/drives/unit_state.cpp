#include "forms/drives/unit_state.h"

#include <QGridLayout>
#include <QPlainTextEdit>

#include "forms/core/rows.h"

namespace {

int AutoDirectiveField(const TUlu& unit) {
    return unit.FieldNumberByName(u"ADir");
}

QString SignOf(QStringView signs, int value) {
    return value < signs.size() ? QString(signs[value]) : QString::number(value);
}

}  // namespace

TUluPanels::TUluPanels(const QStringList& texts) : QGroupBox(u"Состояние"_s) {
    new QGridLayout(this);
    for (size_t i = 0; i < PanelCount; ++i) {
        captions[i] = new QLabel(texts[qsizetype(i)]);
        panels[i] = NewValueLabel();
        panels[i]->setAlignment(Qt::AlignCenter);
        QFont bold = font();
        bold.setBold(true);
        bold.setPointSizeF(bold.pointSizeF() * 1.25);
        panels[i]->setFont(bold);
    }
}

void TUluPanels::SetFB(const TUlu* fb) {
    unit = fb;
    if (!unit || parentWidget()) setVisible(unit);  // without a parent it would become a window
    if (!unit) return;
    const bool knowsOutputs = !unit->RunsElsewhere() && unit->NodeRole() != nrClient;
    for (QLabel* part : {captions[pnSetDo], panels[pnSetDo]}) part->setHidden(!hasOutputs || !knowsOutputs);
}

void TUluPanels::HideOutputs() {
    hasOutputs = false;
    SetFB(unit);
}

int TUluPanels::AutoDirective() const {
    return int(unit->FieldValue(AutoDirectiveField(*unit)).Raw);
}

void TUluPanels::Show(TPanel panel, const void* member, const QString& text) {
    panels[panel]->setText(unit->KnowsMember(member) ? text : UnknownValue);
}

void TUluPanels::ShowMode() {
    Show(pnMode, &unit->Mode, unit->FieldValueText(unit->TypeInfo().FindField<&TUlu::Mode>()));
}

TUluStateFrame::TUluStateFrame() : TUluPanels({u"Mode"_s, u"SSF/GS"_s, u"SetDo"_s, u"Dir"_s, u"ADir"_s}) {
    const QString hints[] = {u"Mode - текущий режим"_s, u"SSF и GS - фаза алгоритма"_s, u"SetDo - команда на выходы "_s,
                             u"Dir - выполняемая директива"_s, u"Dir - выполняемая директива"_s};
    auto* grid = static_cast<QGridLayout*>(layout());
    for (int i = 0; i < PanelCount; ++i) {
        grid->addWidget(captions[size_t(i)], 0, i, Qt::AlignCenter);
        grid->addWidget(panels[size_t(i)], 1, i);
        grid->setColumnStretch(i, i == pnMode ? 3 : 1);
        panels[size_t(i)]->setToolTip(hints[i]);
        panels[size_t(i)]->setMinimumWidth(i == pnMode ? 150 : 50);
    }
}

void TUluStateFrame::UpdateState() {
    if (!unit) return;
    ShowMode();
    Show(pnGo, &unit->State, SignOf(u"0→1←↔ℜ", unit->State));
    panels[pnSetDo]->setText(SignOf(u" ←→⇐⇒", unit->LastDirective()));
    Show(pnDir, &unit->Dir, SignOf(u"←→", unit->Dir));
    Show(pnADir, &unit->ADir, SignOf(u"←→ℜ", AutoDirective()));
}

TUluHumanStateFrame::TUluHumanStateFrame()
    : TUluPanels({u"Режим"_s, u"Состояние"_s, u"Команда на выходы"_s, u"Директива"_s, u"Директива  Авторежима"_s}),
      alarms(new QPlainTextEdit) {
    auto* grid = static_cast<QGridLayout*>(layout());
    for (int i = 0; i < PanelCount; ++i) {
        QLabel* panel = panels[size_t(i)];
        grid->addWidget(captions[size_t(i)], i, 0);
        grid->addWidget(panel, i, 1);
        panel->setMinimumWidth(panel->fontMetrics().horizontalAdvance(u"Держать открытым"_s) + 20);
    }
    grid->addWidget(new QLabel(u"Ошибки"_s), PanelCount, 0);
    grid->addWidget(alarms, PanelCount + 1, 0, 1, 2);
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(PanelCount + 1, 1);
    alarms->setReadOnly(true);
    alarms->setToolTip(u"Список алармов"_s);
    alarms->setContextMenuPolicy(Qt::NoContextMenu);  // the unit's commands come here too
    alarms->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    alarms->setMinimumHeight(fontMetrics().lineSpacing() * 4);
}

QString TUluHumanStateFrame::NameOf(int field, quint32 value, const QStringList& otherwise) const {
    const QString own = field ? unit->ValueName(field, {unit->FieldStorageKind(field), value}) : QString();
    return own.isEmpty() ? otherwise.value(value, QString::number(value)) : own;
}

void TUluHumanStateFrame::UpdateState(const QString& stateText) {
    if (!unit) return;
    static const QStringList orders{u"Остановить"_s, u"Запустить"_s, u"Регулирование"_s};
    static const QStringList outputs{{}, u"Остановить"_s, u"Запустить"_s, u"Держать закрытым"_s, u"Держать открытым"_s};
    static const QStringList states(UluStates.Texts.begin(), UluStates.Texts.end());
    const TTypeInfo& type = unit->TypeInfo();
    ShowMode();
    Show(pnGo, &unit->State,
         stateText.isEmpty() ? NameOf(type.FindField<&TUlu::State>(), unit->State, states) : stateText);
    panels[pnSetDo]->setText(outputs.value(unit->LastDirective()));
    Show(pnDir, &unit->Dir, NameOf(type.FindField<&TUlu::Dir>(), unit->Dir, orders));
    Show(pnADir, &unit->ADir, NameOf(AutoDirectiveField(*unit), quint32(AutoDirective()), orders));
    const bool knowsAlarms = unit->KnowsMember(&unit->AlarmNo) && unit->KnowsMember(&unit->Alm);
    if (const QString now = knowsAlarms ? unit->AlarmText() : UnknownValue; now != shownAlarms)
        alarms->setPlainText(shownAlarms = now);
}
