#include "reports/dates/interval_dialog.h"

#include <cmath>

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QGuiApplication>
#include <QPushButton>

#include "base/ask.h"
#include "base/errors.h"
#include "base/settings.h"
#include "base/text.h"
#include "reports/dates/date_time_edit.h"
#include "widgets/placement.h"

namespace {

TSettings IntervalDialogPlace() {
    return UserSettings(u"Software\\Brindex\\ChoiceInterval");
}

}  // namespace

TFrm_ChoiceInterval::TFrm_ChoiceInterval(QWidget* parent, bool withTime, TDateTime start, TDateTime end)
    : QDialog(parent), StartDate(new TQvDBDTEdit), EndDate(new TQvDBDTEdit), withTime(withTime) {
    setWindowTitle(u"Выбор временного интервала"_s);
    for (TQvDBDTEdit* edit : {StartDate, EndDate}) {
        withTime ? edit->SetEditFormat(u"DD.MM.YYYY HH:NN"_s) : edit->SetKind(dtkDateEh);
        edit->setMinimumWidth(edit->fontMetrics().horizontalAdvance(u'0') * 24);
    }
    StartDate->SetValue(start);
    EndDate->SetValue(end);

    auto* group = new QGroupBox;
    auto* form = new QFormLayout(group);
    form->addRow(u"Начало периода"_s, StartDate);
    form->addRow(u"Конец периода"_s, EndDate);
    auto* buttons = new QDialogButtonBox;
    buttons->addButton(u"&Установить"_s, QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(u"&Отмена"_s, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->setSizeConstraint(QLayout::SetFixedSize);
    all->addWidget(group);
    all->addWidget(buttons);
    Place();
}

void TFrm_ChoiceInterval::Place() {
    const TSettings place = IntervalDialogPlace();
    const QPoint corner(place.GetInt(u"Left"), place.GetInt(u"Top"));
    if (place.Has(u"Left") && QGuiApplication::screenAt(corner))
        move(corner);
    else
        CenterOnScreen(*this);
}

void TFrm_ChoiceInterval::CheckInterval() {
    for (TQvDBDTEdit* edit : {StartDate, EndDate}) edit->UpdateData();
    if (EndDate->Value() <= StartDate->Value()) throw EError(u"Дата начала интервала больше даты его окончания"_s);
    if (withTime) return;
    for (TQvDBDTEdit* edit : {StartDate, EndDate}) edit->SetValue(std::floor(edit->Value()));
}

void TFrm_ChoiceInterval::accept() {
    if (Guarded([this] { CheckInterval(); })) QDialog::accept();
}

void TFrm_ChoiceInterval::done(int result) {
    TSettings place = IntervalDialogPlace();
    place.SetInt(u"Left", x());
    place.SetInt(u"Top", y());
    QDialog::done(result);
}

bool ChooseInterval(bool withTime, TDateTime& start, TDateTime& end) {
    TFrm_ChoiceInterval dialog(nullptr, withTime, start, end);
    if (dialog.exec() != QDialog::Accepted) return false;
    start = dialog.StartDate->Value();
    end = dialog.EndDate->Value();
    return true;
}
