// Pages with whole windows on them. Each page's helper (grid/pages/page_helper.h) hears when its page is entered and
// left, and a list that shows the same things as the one before keeps the user's place.
#pragma once

#include <any>
#include <functional>

#include <QPointer>
#include <QTabWidget>

#include "grid/pages/page_helper.h"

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

    void InvalidatePages(int kind);  // tells the owner, then every page

    int CommonData = 0;  // for the helpers of the pages that are made from now on
    std::function<void(int kind)> OnInvalidatePages;
    std::function<void(int page)> OnDestroyPage;
    QMenu* PopupMenu = nullptr;  // of the pages' tabs

protected:
    void contextMenuEvent(QContextMenuEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;
    void resizeEvent(QResizeEvent* e) override;

private:
    int Insert(int at, const TNewForm& form, const std::any& data, bool canClose, const QString& caption);
    void CloseByCommand(int page);
    void Changed();
    void Leave(TPageHelper& helper);
    void Enter(TPageHelper& helper);
    void PopupAtTab();

    struct TPage {
        QWidget* Form;
        TNewForm New;
        bool CanClose;
    };
    TPage* Find(const QWidget* form);
    std::vector<TPage> pages;
    QPointer<QWidget> active;  // the page that was last told that it is entered
    TTopPos top;               // of the page that was left last
    bool topMoved = false;     // the user went to another item on that page
};
