// A time of day with arrows, typed as in the other lines.
#pragma once

#include <QTimeEdit>

class TOrvTimeEdit final : public QTimeEdit {
public:
    explicit TOrvTimeEdit(QTime time = {}, QWidget* parent = nullptr);

protected:
    void keyPressEvent(QKeyEvent* e) override;
};
