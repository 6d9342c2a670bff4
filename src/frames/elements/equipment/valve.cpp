#include "frames/elements/equipment/valve.h"

#include "frames/elements/equipment/unit_menu.h"

std::vector<int> TQvDrawValve::Shown() const {
    enum { vpBase, vpStop, vpStart, vpSwitch, vpBlock, vpAlarm, vpNotReady, vpLocal, vpManual, vpCount };
    const int first = Vertical ? vpCount : 0;
    if (Mode == uvFaulty) return {first + vpBase};
    if (Mode == uvStart) return {first + vpStop};  // for its outline
    std::vector<int> all{first + (SSF ? vpStart : vpStop)};
    if (GS) all.push_back(first + vpSwitch);
    switch (Mode) {
        case uvBlocked: all.push_back(first + vpBlock); break;
        case uvAlarm: all.push_back(first + vpAlarm); break;
        case uvManual: all.push_back(first + vpManual); break;
        case uvLocal: all.push_back(first + vpLocal); break;
    }
    return all;
}

std::vector<TLink> TDataValve::Links() {
    return {TLink(FbName.Field(u"Mode"), &Mode).Needed(), {FbName.Field(u"SSF"), &SSF}, {FbName.Field(u"GS"), &GS}};
}

TMenuRows TDataValve::MenuRows() {
    return UnitMenu(*this, FbName, ForceShowDetail);
}

std::vector<int> TPidValve::Shown() const {
    enum { ppGreen, ppYellow, ppRed, ppBlackBG, ppWhiteBG, ppYellowBG };
    std::vector<int> all{FHiLimOp || LLimOp ? ppYellow : HighDZ || LowDZ ? ppRed : ppGreen};
    if (Mode == 1)
        all.push_back(ppWhiteBG);
    else if (F_Man)
        all.push_back(ppYellowBG);
    else if (LS)
        all.push_back(ppBlackBG);
    return all;
}

std::vector<TLink> TDataPIDVLV::Links() {
    return {{FbName.Field(u"Mode"), &Mode},     {FbName.Field(u"FHiLimOp"), &FHiLimOp},
            {FbName.Field(u"LLimOp"), &LLimOp}, {FbName.Field(u"HighDZ"), &HighDZ},
            {FbName.Field(u"LowDZ"), &LowDZ},   {FbName.Field(u"F_Man"), &F_Man},
            {FbName.Field(u"LS"), &LS}};
}

const TClassInfo TQvDrawValve::Info = Published<TQvDrawValve>("TQvDrawValve", TProtoMnemoElem::Info, {});

const TClassInfo TDataValve::Info = Published<TDataValve>("TDataValve", TQvDrawValve::Info,
                                                          {
                                                              P<&TDataValve::FbName>("FbName"),
                                                              P<&TDataValve::FbName2>("FbName2"),
                                                              P<&TDataValve::DetailFramePath>("DetailFramePath"),
                                                              P<&TDataValve::Vertical>("Vertical"),
                                                              P<&TDataValve::ForceShowDetail>("ForceShowDetail"),
                                                              P<&TDataValve::ShowMenu>("ShowMenu"),
                                                          });

const TClassInfo TDataPIDVLV::Info =
    Published<TDataPIDVLV>("TDataPIDVLV", TProtoMnemoElem::Info, {P<&TDataPIDVLV::FbName>("FbName")});
