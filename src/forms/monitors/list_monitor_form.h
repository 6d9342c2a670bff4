// The window of the string monitor: its lines as they come.
#pragma once

#include <QPlainTextEdit>
#include <QScrollBar>

#include "forms/monitors/monitor_form.h"

// Follows the newest line also when the window gets smaller or a long line brings the scroll bar below.
class TNewestLines final : public QPlainTextEdit {
    void resizeEvent(QResizeEvent* e) override {
        QScrollBar& bar = *verticalScrollBar();
        const bool atEnd = bar.value() == bar.maximum();
        QPlainTextEdit::resizeEvent(e);
        if (atEnd) bar.setValue(bar.maximum());
    }
};

class TListMonitorForm final : public TMonitorForm {
public:
    TListMonitorForm(TPlantAccessPtr access, TFBFormMon& monitor) : TMonitorForm(std::move(access), monitor) {
        constexpr int keptLines = 100'000;  // it may stand open for weeks
        Memo->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
        Memo->setLineWrapMode(QPlainTextEdit::NoWrap);
        Memo->setMaximumBlockCount(keptLines);
        SetContent(Memo);
        resize(479, 354);
    }
    QPlainTextEdit* const Memo = new TNewestLines;

private:
    void Take(const TMonitorNews& news) override {
        if (news.Kind == TMonitorNews::mnText) Memo->appendPlainText(news.Text);
    }
};
