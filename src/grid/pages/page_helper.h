// What every window with a list has in common: its grid answers to the shared actions (grid/pages/action_module.h),
// keeps its arrangement in the window's settings, has a folder for mark and filter files, and tells which items a
// command means.
//
//   helper = new TPageHelper(this, Grid);
//   helper->IniStorage = UserSettings(u"Software\\Velkor\\QX");
//   helper->IniSection = u"QXFBGrid"_s;
//   helper->LoadGridSettings();
#pragma once

#include <any>
#include <optional>
#include <typeinfo>

#include <QPointer>

#include "grid/pages/action_helper.h"
#include "grid/view/tab_list_grid.h"

// The place in a list that one page hands to the next.
struct TTopPos {
    const std::type_info* FormKind = nullptr;
    TListGridPosition Place = {};
    int Extra = 0;  // for windows that have more to hand over
};

class TPageHelper : public TActionHelper {
    Q_OBJECT
public:
    TPageHelper(QWidget* form, TTabListGrid* grid);

    const QPointer<TTabListGrid> Grid;

    std::optional<TSettings> IniStorage;
    QString IniSection;      // empty: the form's class name without its "T"
    QString MarkSaveSubdir;  // folder of mark and filter files, below the program's data unless it is a whole path

    void LoadGridSettings();
    void SaveGridSettings();
    void ResetGridSettings();
    bool HasSettings() const { return IniStorage && Store().Exists(); }
    QString GetSettingsSection() const;  // of histories and filter files; empty when all windows share them

    // Mark and filter files; without a name they ask for one.
    QString MarkFolder() const;  // made when missing; empty when there is none
    void LoadMarks(QString fileName = {});
    void SaveMarks();
    void LoadFilters(QString fileName = {});
    void SaveFilters();

    // The objects that a command means: the marked ones, or the current one. When the current row is not among the
    // marked the user is asked; nullopt when he cancels.
    std::vector<TGridData> GetSelectedItems() const;
    std::optional<std::vector<TGridData>> GetMarkedItems() const;

    // A window that is a page of a TOrvPageControl
    std::function<void()> OnClosePage, OnClonePage;  // set where the page can be closed or cloned
    std::function<void()> OnEnter, OnExit;
    std::function<void(const std::any&)> OnSetData;
    std::function<std::any()> OnGetData;  // for a clone
    std::function<void()> OnResize;

    bool KeepTopPos = false;  // takes the place over from a page of the same kind
    TTopPos GetTopPos() const;
    void SetTopPos(const TTopPos& top);
    std::function<void(TTopPos&)> OnGetTopPos;  // both in place of the list's own position
    std::function<void(const TTopPos&)> OnSetTopPos;

    // Something that the window shows has changed; the kinds are its owner's own.
    void Invalidate(int kind);
    std::function<void(int kind, bool& needRefreshVisible)> OnInvalidate;
    void RefreshVisible();

    // A number that a page control gives to all its pages, and a list to its lookup windows.
    int CommonData() const { return Grid->Items.CommonData; }
    void SetCommonData(int value);
    std::function<void()> OnCommonDataChanged;

    // Makes the window serve as a choice of values for another list's column; False refuses.
    std::function<bool(const TColumnData&, int value, const std::vector<int>* marked)> OnSetLookup;
    std::function<void()> OnApplyFont;
    std::function<void(const TSettings&)> OnLoadSettings;
    std::function<void(TSettings&)> OnSaveSettings;
    std::function<void(QString& folder)> OnGetMarkSaveSubdir;
    std::function<void(std::vector<TGridData>&)> OnQueryMarkList;

private:
    QString OwnSection() const;
    TSettings Store() const { return IniStorage->Sub(OwnSection()); }
};
