#include "forms/core/plant_access.h"

#include <QApplication>
#include <QDialog>

#include "base/ask.h"
#include "base/format.h"

namespace {

TWriteReply TellFailure() {
    return {qApp, [](const TWriteResult& result) {
                if (!result.Confirmed) Ask(akError, result.Problem);
            }};
}

bool StandsOn(const QWidget* above, const QWidget& window) {
    while (above && above != &window) above = above->parentWidget();
    return above;
}

}  // namespace

TPlantAccess::TPlantAccess(std::shared_ptr<TProject> project) : project(std::move(project)) {}

TPlantAccess::TPlantAccess(TClientDataCache& cache)
    : project(cache.Session(), &cache.Session()->Project()), cache(&cache) {}

int TPlantAccess::Level() const {
    const auto locked = Lock();
    return project->SecurityLevel;
}

void TPlantAccess::CheckNotLost() const {
    if (lost || (cache && (!cache->Session() || &cache->Session()->Project() != project.get()))) throw EAbort();
}

void TPlantAccess::Write(TFB& fb, int field, const TFieldValue& value) {
    CheckNotLost();
    const auto locked = Lock();
    const auto refuse = [&](const QString& why) {
        throw EError(Format(u"Поле %s.%s не изменено: %s.", project->GetFullFBName(&fb), fb.FieldName(field), why));
    };
    Assert(value.Kind == fb.FieldStorageKind(field));
    if (const QString why = value.WhyUnwritable(); !why.isEmpty()) refuse(why);
    if (cache) {
        const int tag = cache->TagOfField(fb, field);
        if (tag < 0) refuse(u"оно не передаётся серверу"_s);
        cache->WriteData(tag, value);
        cache->Send({qApp, [access = QPointer(this), written = &fb, field](const TWriteResult& result) {
                         if (result.Confirmed) return;
                         if (access) emit access->NotWritten(written, field);
                         Ask(akError, result.Problem);
                     }});
    } else if (!fb.SetFieldValue(field, value)) {
        refuse(u"ФБ не принял значение"_s);
    }
}

void TPlantAccess::Command(TFB& fb, qint32 command) {
    CheckNotLost();
    if (cache) return cache->SendFBCommand(fb, command, TellFailure());
    const auto locked = Lock();
    const TFieldInfo* field = fb.CommandFieldInfo();
    Assert(field);
    Write(fb, field->Number, {field->Storage, quint32(command)});
}

void TPlantAccess::Lose() {
    if (std::exchange(lost, true)) return;
    cache = nullptr;
    emit Lost();
}

// A box that was opened while the program had no active window has no parent, but above a modal window it can only be
// that window's.
void CloseWindowsAbove(QWidget& window) {
    for (QWidget* menu; (menu = QApplication::activePopupWidget()) && menu->close();) {
    }
    for (QWidget* above; (above = QApplication::activeModalWidget()) && above != &window;) {
        if (!(window.isModal() && window.isVisible()) && !StandsOn(above, window)) break;
        if (auto* dialog = qobject_cast<QDialog*>(above)) dialog->reject();
        above->hide();
    }
}
