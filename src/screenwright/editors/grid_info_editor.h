// The window in which a cell grid is put together: its lines, the class of each cell, and a repository of ready-made
// cells. The inspector shows the cell that is current here. It changes the grid infos itself, so the tables on the
// frame follow at once; each grid infos has one such window at most, which goes with it.
#pragma once

#include <QWidget>

#include "frames/elements/cells/grid_infos.h"
#include "screenwright/designer.h"
#include "screenwright/windows/window_stand.h"

class QLabel;
class QListWidget;
class QPlainTextEdit;
class QSplitter;
class QToolBar;
class TGridPicture;
class TRepositoryList;

class TFormGridInfoEditor : public QWidget, private TGridWatcher, private TDesignObserver {
public:
    static void ShowFor(TCustomGridInfos& infos);
    ~TFormGridInfoEditor() override;

protected:
    void closeEvent(QCloseEvent* e) override;
    bool eventFilter(QObject* watched, QEvent* e) override;

private:
    explicit TFormGridInfoEditor(TCustomGridInfos& edited);
    QToolBar* BuildActions();
    QWidget* BuildPanel();
    void ListenToPicture();
    void Place();
    void KeepDesignInfo(QStringView name, const TValue& v);
    void KeepPlace(const QRect& bounds);

    void GridChanged(TGridChange change, int col, int row) override;
    void GridInfosGone() override;
    void CommitTyping() override { stand.Commit(); }
    void ComponentSelected(TComponent* c) override;
    void ComponentModified(TComponent&) override { ShowState(); }
    void ComponentDeleted(TComponent& c) override;

    TCustomCellInfo* Current() const { return As<TCustomCellInfo>(current.Get()); }
    TGridInfo* LineInfo(Qt::Orientation along, int line) const;
    void LayOut();
    void ShowState();
    QString StatusText() const;
    void SelectCell(QPoint cell);

    void Rebuild(const std::function<void()>& change);
    void Grow(int cols, int rows);
    void MoveLine(Qt::Orientation along, int from, int to);
    void MoveCurrentLine(Qt::Orientation along, int by);
    void DeleteCurrentLine(Qt::Orientation along);
    void ChooseClass(int line);
    void Stamp(const TStorageItem& item);

    TCustomGridInfos* infos;  // null once the window has let go of it
    TComponentPtr current;
    const TClasses classes;

    TGridPicture* const picture;
    TRepositoryList* const storageList;
    QListWidget* const classList;
    QPlainTextEdit* const comment;
    QSplitter* const splitter;
    QLabel* const status;
    QList<QAction*> moveActions;
    TWindowStand stand{*this, [this](const QRect& bounds) { KeepPlace(bounds); }};
};
