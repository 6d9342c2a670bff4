#include "frames/kernel/data_source.h"

#include <algorithm>

#include <QSet>

#include "base/log.h"
#include "engine/project.h"

namespace {

TDataSource* installedSource = nullptr;
quint32 connectionCount = 0;
std::vector<TTagNotify*> tagListeners;
QSet<QString> loggedKeys;

void ConnectionChanged() {
    ++connectionCount;
    loggedKeys.clear();
}

}  // namespace

TDataSource* DataSource() {
    return installedSource;
}

TDataSource* SetDataSource(TDataSource* source) {
    ConnectionChanged();
    return std::exchange(installedSource, source);
}

TFieldValue ReadTag(QStringView path) {
    const int tag = IsConnected() ? installedSource->Find(path) : -1;
    return tag < 0 ? TFieldValue() : installedSource->Value(tag);
}

TStorage KindOfTag(QStringView path) {
    const int tag = IsConnected() ? installedSource->Find(path) : -1;
    return tag < 0 ? fdtUnknown : installedSource->Kind(tag);
}

TFieldValue ReadField(QStringView path) {
    if (!IsConnected()) return {};
    if (const int tag = installedSource->Find(path); tag >= 0) return installedSource->Value(tag);
    TProject* project = installedSource->Project();
    if (!project) return {};
    const TProjectDataLock locked(*project);
    for (qsizetype dot = path.size(); dot-- > 0;) {  // the name of a field may hold dots itself
        const TFB* fb = path[dot] == u'.' ? project->FindFBByPath(path.first(dot)) : nullptr;
        const int n = fb ? fb->FieldNumberByName(path.sliced(dot + 1)) : 0;
        if (const void* field = n ? fb->FieldAddr(n) : nullptr)
            return TFieldValue::Read(fb->FieldStorageKind(n), field);
    }
    return {};
}

bool IsWritableTag(QStringView path) {
    const int tag = IsConnected() ? installedSource->Find(path) : -1;
    return tag >= 0 && installedSource->IsWritable(tag);
}

TConnectionNo PresentConnection() {
    return IsConnected() ? TConnectionNo(connectionCount) : TConnectionNo::None;
}

TTagNotify::TTagNotify(std::function<void(bool)> tell) : tell(std::move(tell)) {
    tagListeners.push_back(this);
}

TTagNotify::~TTagNotify() {
    std::erase(tagListeners, this);
}

void NotifyTags(bool connected) {
    ConnectionChanged();
    for (TTagNotify* l : std::vector(tagListeners))  // a listener may close other frames
        if (std::ranges::find(tagListeners, l) != tagListeners.end()) l->tell(connected);
}

void LogOnce(const QString& key, const QString& text, quint8 level) {
    if (WasLogged(key)) return;
    loggedKeys.insert(key.toLower());
    LogMessage(text, level);
}

bool WasLogged(const QString& key) {
    return loggedKeys.contains(key.toLower());
}
