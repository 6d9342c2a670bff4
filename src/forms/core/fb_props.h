// The property form of a block. An heir only says in Build which rows stand on which page (forms/core/rows.h); this
// class holds the working copy, shows the pages that role and level allow, refreshes them, applies the edits, offers
// the block's commands, and closes when the link is lost.
//
//     class TMotorProps : public TULUProps {
//         void Build() override {
//             TULUProps::Build();
//             Configuration().Check<&TMotor::AutoBaseSt>();
//         }
//     };
#pragma once

#include <QDialog>
#include <QTimer>

#include "forms/core/rows.h"

class QPushButton;

enum TPropsPageId : quint8 { pgCommon, pgTunings, pgStatus, pgAlarms, pgControl, pgFlags, pgSimulate, pgRefs };

QString DetailTitle(const TFB& fb);  // of its window; under the lock

// A page without rows does not exist.
class TPropsPage final : public TRows {
public:
    TPropsPage(TPlantAccess& access, TFBDraft& draft, const QString& title);

    QString Title;
    TCondition ShownIf;  // comes with the rule of its role and level; a form may put another in its place
    int Interval = 300;  // ms between two refreshes
    void Hide() {
        ShownIf = [] { return false; };
    }
    // Under the lock, like the handlers of rows.
    void OnShow(THandler handler) { onShow.push_back(std::move(handler)); }
    void OnHide(THandler handler) { onHide.push_back(std::move(handler)); }

private:
    friend class TFbProps;
    QWidget* const sheet;
    std::vector<THandler> onShow, onHide;
};

class TFbProps : public QDialog {
    Q_OBJECT
public:
    TFbProps();
    ~TFbProps() override;
    void Open(TPlantAccessPtr access, TFB& fb);  // builds the form; whoever calls shows it

    // ── The buttons; each tells what goes wrong
    void ApplyClick() { Submit(false); }
    void SaveClick() { Submit(true); }
    void CheckClick();
    bool IsWaiting() const { return waiting; }  // for the server's answer
    void Tick();                                // one refresh, as the timer does it; throws
    void done(int result) override;

protected:
    // ── What a form replaces
    virtual void Build() = 0;  // under the lock
    virtual TPropsPageId FirstPage() const;
    // Stores the pages into the copy, before an apply or, with "checking", a check. Called without the lock, so that an
    // heir may ask and tell after the inherited call; it refuses by throwing, silently by EAbort.
    virtual void CommitPages(bool checking);
    // Writes the copy into the block, under the lock; not called in a workstation. An heir adds what is no field.
    virtual void ApplyToBlock() { Draft().WriteChanges(); }
    virtual bool Check(bool showAlways);  // the project check of the copy; true when it has found nothing
    virtual void Refresh() {}             // at every tick, whichever page is shown; under the lock

    // ── What a form has
    TPropsPage& Page(TPropsPageId id) { return *pages[id]; }
    TPropsPage& AddPage(const QString& title);
    bool IsShown(const TPropsPage& page) const;  // its tab is there
    bool IsActive(const TPropsPage& page) const { return &page == active; }
    void AddCommandPage();  // the lists of commands on the page "Управление"

    TPlantAccess& Access() const { return *access; }
    [[nodiscard]] TProjectDataLock Lock() const { return access->Lock(); }
    int Level() const { return access->Level(); }
    TFBDraft& Draft() const { return *draft; }
    template <class T = TFB>
    T& FB() const {  // the live block
        return dynamic_cast<T&>(draft->FB);
    }
    template <class T = TFB>
    T& EditFB() const {  // for reading, and for what is no field; fields are stored through Draft
        return dynamic_cast<T&>(draft->EditFB());
    }

    void contextMenuEvent(QContextMenuEvent* e) override;

private:
    void AddStandardPages();
    void AddGridPages();
    void AddButtons();
    void UpdatePages();
    void LoadPages();
    void FitToScreen();
    void PageChanged();
    void Enter(TPropsPage* page);
    bool Attempt(const std::function<void()>& work);
    void Submit(bool save);
    void Answered(bool save, const TWriteResult& result);
    void SetWaiting(bool on);
    void LinkLost();

    TPlantAccessPtr access;  // before the copies, which must go before the project
    std::unique_ptr<TFBDraft> draft;
    std::vector<std::unique_ptr<TPropsPage>> pages;
    TPropsPage* active = nullptr;
    QTabWidget* const tabs;
    QWidget* const buttons;
    QPointer<QWidget> focused;  // before the waiting began
    QTimer timer;
    bool waiting = false, switching = false;
};

// The form of every type that has none of its own: its fields in three grids.
class TDefaultFbProps : public TFbProps {
protected:
    void Build() override;
};
