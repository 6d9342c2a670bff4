#include "blocks/regulation/valve_limits.h"

TTypeDesc TIvcLim::Describe() {
    const auto factor = [](const QString& name, const QString& caption) {
        return FieldAt(name, caption, dtEditorSU, fdtFloat, nullptr);  // the vector finds its elements itself
    };
    return {
        kyValveLimits,
        fbUpperOnly,
        {factor(u"wTOff"_s, u"Время контроля схода с конечника в DB"_s),
         factor(u"wDFB"_s, u"Предел расхождения сравниваемых оценок ДП в DB"_s),
         factor(u"wDOff"_s, u"Зона схода с конечника в DB"_s), factor(u"wDOn"_s, u"Зона установки конечника в DB"_s),
         factor(u"wNoReg"_s, u"Зона отсутствия регулирования в DB"_s), factor(u"wLim"_s, u"Зона неверного ДП в DB"_s)}};
}

void TIvcLim::Constructed() {
    int n = 0;
    for (const float value : {3.5f, 1.5f, 3.0f, 1.5f, 5.0f, 3.0f}) At<float>(++n) = value;
}
