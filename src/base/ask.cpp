#include "base/ask.h"

#include "base/errors.h"
#include "base/log.h"

namespace {

TAskService& Service() {
    static TAskService service;
    return service;
}

}  // namespace

TAnswer CarefulAnswer(int buttons) {
    for (TAnswer a : {anCancel, anNo, anOk})
        if (buttons & a) return a;
    return anYes;
}

TAnswer Ask(TAskKind kind, const QString& text, int buttons) {
    // A copy: the service may replace itself while its box is open.
    if (const TAskService service = Service()) return service(kind, text, buttons);
    LogMessage(text, kind == akError ? llError : kind == akWarning ? llWarning : llInfo);
    return CarefulAnswer(buttons);
}

TAskService SetAskService(TAskService service) {
    std::swap(service, Service());
    return service;
}

bool Guarded(const std::function<void()>& work) {
    try {
        work();
        return true;
    } catch (const EAbort&) {
    } catch (const EError& e) {
        Ask(akError, e.Message);
    } catch (const std::exception& e) {
        Ask(akError, QString::fromLocal8Bit(e.what()));
    }
    return false;
}
