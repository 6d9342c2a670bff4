#include "runner/paperwork/employee_select.h"

#include <cmath>

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>

#include "engine/project.h"
#include "frames/kernel/live_project.h"
#include "reports/database/data_clients.h"
#include "reports/database/sql_worker.h"
#include "reports/database/system_tables.h"
#include "widgets/placement.h"

using namespace std::chrono_literals;

namespace {

// It comes unasked, so it has no default button: an Enter that was meant for a set point must not choose somebody.
class TEmployeeSelect final : public TDbDialog {
public:
    TEmployeeSelect(QWidget* parent, const std::vector<TNamedRow>& employees)
        : TDbDialog(parent, u"Выбор сотрудника"_s) {
        cmbEmployeeList->setMinimumContentsLength(32);
        for (const TNamedRow& employee : employees) cmbEmployeeList->addItem(employee.Name, employee.Id);
        body->setSizeConstraint(QLayout::SetFixedSize);
        body->addWidget(new QLabel(u"ФИО сотрудника"_s));
        body->addWidget(cmbEmployeeList);
        body->addSpacing(8);
        AddButton(u"Выбрать"_s, [this] { accept(); })->setObjectName(u"btnOK"_s);
        AddButton(u"&Отмена"_s, [this] { reject(); });
        CenterOnScreen(*this);
    }

    TNamedRow Chosen() const { return {cmbEmployeeList->currentData().toInt(), cmbEmployeeList->currentText()}; }

private:
    QComboBox* const cmbEmployeeList = new QComboBox;
};

}  // namespace

TShiftList LiveShifts() {
    TProject* project = LiveProject();
    if (!project) return {};
    const TProjectDataLock locked(*project);
    return project->Shifts ? *project->Shifts : TShiftList();
}

TDateRange ShiftAround(const TShiftList& shifts, TDateTime moment) {
    constexpr TShift wholeDay{0, 0.99999};
    const TShift* found = shifts.FindShift(moment);
    const TDateTime day = std::floor(moment);
    if (!found) return {day + wholeDay.Begin, day + wholeDay.End};
    TShiftList alone;
    alone.Add(*found);
    alone.UpdateCurrent(moment);
    return alone.CurrentInterval();
}

TDbOutcome SelectShiftEmployee(QString& name, const std::function<TDateRange()>& presentShift, QWidget* parent) {
    name.clear();
    if (!SystemDataClient.Connect()) return dbUnreachable;
    std::vector<TNamedRow> employees;
    const TDbOutcome read = TryDb({u"Ошибка чтения списка сотрудников '%s'.", u"TEmployeeSelect.ReadEmployeeList"},
                                  [&] { employees = DbEmployees(); });
    if (read != dbDone) return read;
    if (employees.empty()) return dbRefused;

    TEmployeeSelect dialog(parent, employees);
    if (dialog.exec() != QDialog::Accepted) return dbRefused;
    name = dialog.Chosen().Name;
    TryDb({u"Ошибка добавления сотрудника в архив '%s'.", u"TEmployeeSelect.InsertEmployeeToArch"},
          [&] { DbRecordShift(dialog.Chosen().Id, presentShift()); });
    return dbDone;
}

bool TDatabaseWatch::IsBack() {
    if (!isAwaited) return false;
    try {
        if (!answer.valid()) {
            if (pause.hasExpired()) answer = StartSql({SystemDataClient.Target()});
            return false;
        }
        if (answer.wait_for(0s) != std::future_status::ready) return false;
        pause.setRemainingTime(10s);
        answer.get();
        isAwaited = false;
    } catch (const std::exception&) {
    }
    return !isAwaited;
}
