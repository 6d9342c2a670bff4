#include "blocks/calc/declarator.h"

#include "base/format.h"
#include "base/scoped.h"
#include "engine/naming.h"

namespace {

// The aggregate of the declarator whose reference was described last. The checks below get only the candidate.
thread_local const TAgr* home = nullptr;

bool SameAggregate(const TFB& candidate, QString& refusal) {
    const TAgr* agr = candidate.Aggregate();
    refusal.clear();
    if (agr == home) return true;
    refusal = Format(agr ? u"ссылка должна указывать на ФБ из ТОГО ЖЕ агрегата (%s), а не из %s "_s
                         : u"ссылка должна указывать на ФБ из ТОГО ЖЕ агрегата (%s), а не на %s "_s,
                     DescribeFB(home), DescribeFB(agr ? agr : &candidate));
    return false;
}

bool OtherAggregate(const TFB& candidate, QString& refusal) {
    refusal.clear();
    if (candidate.Aggregate() != home) return true;
    refusal = Format(u"ссылка должна указывать на ФБ из ИНОГО агрегата, чем %s ", DescribeFB(home));
    return false;
}

}  // namespace

void TDeclare::Constructed() {
    TFBParamCalc::Constructed();
    DataFlagA = 1;
    Calc.Text =
        u"Case Status Of [\r\n   !Attach: [\r\n                    ];\r\n   !Check:  [\r\n                    ];\r\n];"_s;
}

const TRefInfo* TDeclare::RefInfo(int n) const {
    static thread_local TRefInfo info;
    const TRefInfo* base = TFBParamCalc::RefInfo(n);
    if (!base) return nullptr;
    info = *base;
    home = Aggregate();
    Assert(home);
    if (n > OwnFieldCount) {  // what only the program names
        Assert(info.Access == acRequired || info.Access == acRequiredRW);
        info.Access = info.Access == acRequired ? acRequiredSU : acRequiredRWSU;
    } else if (IsInstanceField(n)) {
        info.Check = OtherAggregate;
    } else {
        Assert(info.Access == acOptional || info.Access == acOptionalRW);
        info.Access = info.Access == acOptional ? acRequired : acRequiredRW;
        info.Check = SameAggregate;
    }
    return &info;
}

// An inner and an outer reference allow different targets, so the old target is dropped.
void TDeclare::SetInstanceField(int n, bool outside) {
    TFBParamCalc::SetInstanceField(n, outside);
    if (n > RefCount()) return;
    Refs[size_t(n - 1)] = {};
    InitRefs();
}

QString TDeclare::CheckConfig() {
    const QString text = TFBParamCalc::CheckConfig();
    Assert(Device());
    const TScoped checking(Device()->Status, quint8(dsCheck));
    RunProgram(u"TDeclare.CheckConfig Calc Exec. Калькулятор отключен до перекомпиляции.");
    return text;
}
