// Pages with whole windows on them. Each page's helper (grid/pages/page_helper.h) hears when its page is entered and
// left, and a list that shows the same things as the one before keeps the user's place.
#pragma once

#include <any>
#include <functional>
#include <typeinfo>

#include <QPointer>
#include <QTabWidget>

#include "grid/view/list_grid.h"

class TPageHelper;

class TOrvPageControl : public QTabWidget {
    Q_OBJECT
public:
    using TNewForm = std::function<QWidget*()>;  // makes the window of a page
    explicit TOrvPageControl(QWidget* parent = nullptr);

    // The window's helper gets the data before the page shows; what it throws leaves no page behind. No caption: the
    // window's own. All three give the index of the page.
    int AddPage(const TNewForm& form, const std::any& data = {}, bool canClose = true, const QString& caption = {});
    int ClonePage(int page);
    int ReplacePage(int page, const TNewForm& form);
    void DestroyPage(int page);

    TPageHelper* HelperOf(int page) const;
    QWidget* ActiveForm() const { return currentWidget(); }

    std::function<void(int page)> OnDestroyPage;
    QMenu* PopupMenu = nullptr;  // of the pages' tabs

protected:
    void contextMenuEvent(QContextMenuEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;

private:
    int Insert(int at, const TNewForm& form, const std::any& data, bool canClose, const QString& caption);
    void CloseByCommand(int page);
    void Changed();
    void PopupAtTab();

    struct TPage {
        QWidget* Form;
        TNewForm New;
        bool CanClose;
    };
    TPage* Find(const QWidget* form);
    std::vector<TPage> pages;
    QPointer<QWidget> active;                   // the page that was last told that it is entered
    const std::type_info* placeKind = nullptr;  // which kind of window the place belongs to
    TListGridPosition place;
};
