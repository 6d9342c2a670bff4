#include "frames/elements/equipment/motor.h"

#include "frames/elements/equipment/unit_menu.h"

std::vector<int> TDrawMotor::Shown() const {
    enum { mpBase, mpStop, mpStart, mpSwitch, mpBlock, mpAlarm, mpNotReady, mpLocal, mpManual };
    std::vector<int> all{SSF ? mpStart : mpStop};
    if (GS) all.push_back(mpSwitch);
    switch (Mode) {
        case uvFaulty: all.push_back(mpNotReady); break;
        case uvLocal: all.push_back(mpLocal); break;
        case uvAlarm: all.push_back(mpAlarm); break;
        case uvBlocked: all.push_back(mpBlock); break;
        case uvManual: all.push_back(mpManual); break;
    }
    return all;
}

std::vector<TLink> TDataMotor::Links() {
    return {TLink(FbName.Field(u"Mode"), &Mode).Needed(), {FbName.Field(u"SSF"), &SSF}, {FbName.Field(u"GS"), &GS}};
}

TMenuRows TDataMotor::MenuRows() {
    TMenuRows rows = UnitMenu(*this, FbName, ForceShowDetail);
    TMenuRow& frame = rows[1];  // a motor always has this line, grey while it names no frame
    frame.IsDetail = false;
    frame.Enabled = std::exchange(frame.Visible, true);
    return rows;
}

const TClassInfo TDataStatMotor::Info = Published<TDataStatMotor>("TDataStatMotor", TProtoMnemoElem::Info,
                                                                  {
                                                                      P<&TDataStatMotor::FbName>("FbName"),
                                                                      P<&TDataStatMotor::Inverse>("Inverse"),
                                                                  });

const TClassInfo TDrawMotor::Info = Published<TDrawMotor>("TDrawMotor", TProtoMnemoElem::Info, {});

const TClassInfo TDataMotor::Info = Published<TDataMotor>("TDataMotor", TDrawMotor::Info,
                                                          {
                                                              P<&TDataMotor::FbName>("FbName"),
                                                              P<&TDataMotor::DetailFramePath>("DetailFramePath"),
                                                              P<&TDataMotor::ForceShowDetail>("ForceShowDetail"),
                                                          });
