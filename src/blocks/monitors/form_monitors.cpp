#include "blocks/monitors/form_monitors.h"

#include "base/format.h"
#include "engine/project.h"

std::function<void(TFBFormMon&)> CreateMonitorFormHook;

namespace {

constexpr qsizetype maxPendingText = 32767;

}  // namespace

void TFBFormMon::Done() {
    for (TMonitorWindow* window : std::exchange(Windows, {})) window->MonitorGone();
    TFBMon::Done();
}

void TFBFormMon::InitRefs() {
    TFBMon::InitRefs();
    Post({TMonitorNews::mnList});
}

void TFBFormMon::DoServe() {
    if (Windows.empty() && NodeRole() == nrRunner && CreateMonitorFormHook) CreateMonitorFormHook(*this);
    TFBMon::DoServe();
}

void TFBFormMon::Post(const TMonitorNews& news) const {
    for (TMonitorWindow* window : Windows) window->Post(news);
}

void TFBFormMon::ShowValue(int i) {
    if (LogIsOpen())
        TFBMon::ShowValue(i);
    else
        OutputLine(i, {}, {});
}

// ── The string monitor ──────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TFBListMon::Describe() {
    return {{fkMonitor, 1},
            fbNoFlags,
            {F<&TFBMon::ShowAllAtStart>(u"ShowAllAtStart"_s, u"Показывать все при старте"_s, dtEditor),
             F<&TFBMon::ShowAllNow>(u"ShowAllNow"_s, u"Показать все сейчас"_s, dtCommand)}};
}

void TFBListMon::DoServe() {
    TFBFormMon::DoServe();
    if (!Windows.empty() && !pending.isEmpty())
        Post({TMonitorNews::mnText, 0, std::exchange(pending, {})});
    else if (pending.size() > maxPendingText)
        pending = pending.right(maxPendingText);
}

void TFBListMon::OutputLine(int i, const QString& name, const QString& value) {
    if (Windows.empty() && !CreateMonitorFormHook) return TFBMon::OutputLine(i, name, value);
    const TFieldInfo* info = i > 0 ? Watch(i).FB->FldInfoByIndex(Watch(i).Field) : nullptr;
    if (!pending.isEmpty()) pending += u"\r\n";
    pending += info ? Format(u"%s.%s=%s (%s)", Project()->GetFullFBName(Watch(i).FB), info->Name, value, info->Caption)
                    : QString(name + value);
}

// ── The table monitor ───────────────────────────────────────────────────────────────────────────────────────────────

void TFBGUIMon::Start() {
    controllerRuns = Device() && Device()->Ok;
    TFBFormMon::Start();
}

void TFBGUIMon::DoServe() {
    if (!Windows.empty() && controllerRuns != bool(Device()->Ok)) {
        controllerRuns = !controllerRuns;
        FirstRunDone = false;
        Post({TMonitorNews::mnAll});
    }
    TFBFormMon::DoServe();
}

void TFBGUIMon::OutputLine(int i, const QString&, const QString&) {
    if (i > 0) Post({HasProperty(Watch(i).DataType, dpAlarm) ? TMonitorNews::mnAlarm : TMonitorNews::mnValue, i - 1});
}

// ── The archive monitor ─────────────────────────────────────────────────────────────────────────────────────────────

const TFieldValue* TFBArchMon::TRecord::Find(int column) const {
    const auto found = std::ranges::find(Changes, column, &TChange::Column);
    return found != Changes.end() ? &found->Value : nullptr;
}

void TFBArchMon::InitRefs() {
    // Nobody has said which columns came or went.
    if (std::exchange(columnCount, RefCount()) != RefCount()) history.clear();
    TFBFormMon::InitRefs();
}

void TFBArchMon::Start() {
    TFBFormMon::Start();
    history.clear();
    ShowAllAtStart = true;
    Post({TMonitorNews::mnList});
}

void TFBArchMon::DoServe() {
    recording = false;
    TFBFormMon::DoServe();
    if (recording) Post({TMonitorNews::mnRecords});
}

void TFBArchMon::OutputLine(int i, const QString&, const QString&) {
    if (i == 0) return;
    if (!std::exchange(recording, true)) history.push_back({TimeBase.Elapsed()});
    history.back().Changes.push_back({i, Watch(i).Read()});
}

void TFBArchMon::ClearColumn(int n) {
    for (TRecord& record : history)
        std::erase_if(record.Changes, [n](const TRecord::TChange& change) { return change.Column == n; });
}

void TFBArchMon::DeleteColumn(int n) {
    ClearColumn(n);
    MoveColumns(n + 1, -1);
}

void TFBArchMon::MoveColumns(int first, int by) {
    for (TRecord& record : history)
        for (TRecord::TChange& change : record.Changes)
            if (change.Column >= first) change.Column += by;
    columnCount += by;
}
