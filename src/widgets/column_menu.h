// A menu whose lines stand in several columns.
#pragma once

#include <vector>

#include <QMenu>

class QWidgetAction;

class TColumnMenu final : public QMenu {
public:
    explicit TColumnMenu(QWidget* parent = nullptr);

    void BeginColumn(bool withBar);  // for the lines that are added from now on
    QSize sizeHint() const override;

private:
    struct TColumnEnd {
        QWidgetAction* Filler;
        bool WithBar;
    };

    void showEvent(QShowEvent* e) override;
    void paintEvent(QPaintEvent* e) override;
    void Stretch(QWidgetAction& filler, int height);
    void Fill(QWidgetAction& filler);
    bool IsFiller(const QAction* action) const;

    std::vector<TColumnEnd> ends;
};
