// The window of the string monitor: its lines as they come.
#pragma once

#include <QPlainTextEdit>

#include "forms/monitors/monitor_form.h"

class TListMonitorForm final : public TMonitorForm {
public:
    TListMonitorForm(TPlantAccessPtr access, TFBFormMon& monitor) : TMonitorForm(std::move(access), monitor) {
        constexpr int keptLines = 100'000;  // it may stand open for weeks
        Memo->setReadOnly(true);
        Memo->setLineWrapMode(QPlainTextEdit::NoWrap);
        Memo->setMaximumBlockCount(keptLines);
        SetContent(Memo);
        resize(479, 354);
    }
    QPlainTextEdit* const Memo = new QPlainTextEdit;

private:
    void Take(const TMonitorNews& news) override {
        if (news.Kind == TMonitorNews::mnText) Memo->appendPlainText(news.Text);
    }
};
