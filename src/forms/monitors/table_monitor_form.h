// The window of the table monitor: a row for each watched field with its present value, which may be edited there. It
// is also the editor of the list, for an archive monitor too.
#pragma once

#include "forms/fields/field_cells.h"
#include "forms/monitors/monitor_form.h"

class TGUIMonitorForm final : public TGridMonitorForm {
public:
    TGUIMonitorForm(TPlantAccessPtr access, TFBFormMon& monitor);
    void Tick() override;

    // What the commands of the menu do once their block is chosen. A mask has bit k for TDataType k.
    void AddFields(const TFB& fb, quint32 mask);
    void AddDispatcherFields(const TFB& dispatcher);
    void AddChannels(const TFB& module);
    void AddTargets(const TFB& fb);

private:
    void Take(const TMonitorNews& news) override;
    TFieldPlace FieldOf(int item) const;
    void AddColumns();
    void IdentifyRows();
    void AddMenu();
    void AddListCommands();
    bool ListIsFixed() const;

    // The list; whoever calls holds the lock.
    void SetRefCount(int n);
    void InsertRef(int position, TFBAddr target);
    bool InsertEmptyRow(int position);  // beeps when the list is full
    void AddRef(const TFB& fb, int field);
    QString AddNewFields(const TFB& fb, const std::vector<int>& fields);  // returns the names of those that were there

    void SetRef(int item, TFBAddr target);
    void ChangeList(const std::function<void()>& change);
    void AddChosenField();
    void AddListed(const TFB& fb, const std::vector<int>& fields, QStringView what);

    int insertAt = 0;
    int seenLevel = -1;
};
