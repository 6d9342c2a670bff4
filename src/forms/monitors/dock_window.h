// A window that can become a page of another of its kind. Alone it shows no tab, only a grip. Dragging the grip or a
// tab onto another window docks it there, dragging a tab away sets it free, and a right click offers both. Place, host,
// the order of the pages and the active one are kept, and come back in whatever order the windows open.
#pragma once

#include <QWidget>

#include "base/settings.h"

class QTabWidget;

class TDockWindow : public QWidget {
    Q_OBJECT
public:
    explicit TDockWindow(const QString& name);  // its caption, and where its place is kept
    ~TDockWindow() override;

    void Present();  // shows its page, in front of the other windows
    void DockInto(TDockWindow& window);
    void Float();
    TDockWindow& Outermost() { return host ? *host : *this; }
    QStringList PageNames() const;
    QString ActivePageName() const;

    void Close();  // for good, and its guests with it
    bool IsClosed() const { return closed; }

    const QString Name;

protected:
    static TSettings AllSettings();
    void SetContent(QWidget* content);
    virtual void Closing() = 0;
    void closeEvent(QCloseEvent*) override { Close(); }
    bool eventFilter(QObject* handle, QEvent* e) override;

private:
    static std::vector<TDockWindow*>& Presented();
    std::vector<TDockWindow*> Pages() const;  // itself among them
    void TakeGuest(TDockWindow& guest);
    void LeaveHost();
    void Restore();
    void RestoreOrder();
    void Save();
    void Drop(const QPoint& at);
    void OfferDocking(const QPoint& at);

    QWidget* const grip;
    QTabWidget* const tabs;
    TDockWindow* host = nullptr;
    TDockWindow* dragged = nullptr;
    QString wantedHost;  // it has not opened yet
    QStringList storedPages;
    QString storedActivePage;
    bool closed = false;
};
