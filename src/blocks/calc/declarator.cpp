#include "blocks/calc/declarator.h"

#include "base/format.h"
#include "base/scoped.h"
#include "engine/naming.h"

namespace {

// The aggregate of the declarator whose reference was described last. The checks below get only the candidate.
thread_local const TAgr* home = nullptr;

// Empty when the candidate may stand behind an inner or an outer reference of a declarator in this aggregate.
QString LocalityRefusal(const TAgr* own, bool outside, const TFB* candidate) {
    const TAgr* agr = candidate ? candidate->Aggregate() : nullptr;
    if ((agr != own) == outside) return {};
    if (outside) return Format(u"ссылка должна указывать на ФБ из ИНОГО агрегата, чем %s ", DescribeFB(own));
    if (!candidate)
        return Format(u"ссылка должна указывать на ФБ из ТОГО ЖЕ агрегата (%s), а не быть ПУСТОЙ", DescribeFB(own));
    return Format(agr ? u"ссылка должна указывать на ФБ из ТОГО ЖЕ агрегата (%s), а не из %s "_s
                      : u"ссылка должна указывать на ФБ из ТОГО ЖЕ агрегата (%s), а не на %s "_s,
                  DescribeFB(own), DescribeFB(agr ? agr : candidate));
}

bool SameAggregate(const TFB& candidate, QString& refusal) {
    refusal = LocalityRefusal(home, false, &candidate);
    return refusal.isEmpty();
}

bool OtherAggregate(const TFB& candidate, QString& refusal) {
    refusal = LocalityRefusal(home, true, &candidate);
    return refusal.isEmpty();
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

QString TDeclare::RefusalOf(int n, TFBAddr candidate) const {
    return LocalityRefusal(Aggregate(), IsInstanceField(n), Device()->FBByAddr(candidate));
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
