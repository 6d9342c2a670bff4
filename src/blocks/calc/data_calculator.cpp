#include "blocks/calc/data_calculator.h"

// The program's parameters are numbered behind the fields, so a change of the field count drops their references.
void TFBDataCalc::FieldCountChanging(int n) {
    if (RefCount() < n || OwnFieldCount) SetNRefs(n);
}

const TRefInfo* TFBDataCalc::RefInfo(int n) const {
    static thread_local TRefInfo info;
    if (n < 1 || n > OwnFieldCount) return TCalcBlock::RefInfo(n);
    const TDataType d = FieldDataType(n);
    info = LinkedRefInfo(n, HasProperty(d, dpSetByOthers) || HasProperty(d, dpSetByItself));
    return &info;
}

void TFBDataCalc::Serve() {
    if (!RunsElsewhere()) RunProgram(u"TFBDataCalc.Serve Calc Exec. Калькулятор отключен до перекомпиляции.");
    TFBData::Serve();
}
