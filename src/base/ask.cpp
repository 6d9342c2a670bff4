#include "base/ask.h"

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
