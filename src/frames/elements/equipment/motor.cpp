#include "frames/elements/equipment/motor.h"

std::vector<int> TDrawMotor::Shown() const {
    enum { mpBase, mpStop, mpStart, mpSwitch, mpBlock, mpAlarm, mpNotReady, mpLocal, mpManual };
    std::vector<int> all{SSF ? mpStart : mpStop};
    if (GS) all.push_back(mpSwitch);
    switch (Mode) {
        case uvFaulty: all.push_back(mpNotReady); break;
        case uvLocal: all.push_back(mpLocal); break;
        case uvStart: all.push_back(mpStart); break;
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
    TMenuRow frame = DetailFrameRow(*this);
    frame.IsDetail = false;
    frame.Enabled = std::exchange(frame.Visible, true);
    TMenuRows rows{DetailRow(FbName.Name, ForceShowDetail), frame};
    for (TMenuRow& command : CommandRows(*this, FbName)) rows.push_back(std::move(command));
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
