#include "frames/elements/equipment/servo.h"

#include "frames/elements/equipment/unit_menu.h"

std::vector<int> TQvDrawServo::Shown() const {
    enum { spUp, spDown, spStands, spNoUp, spNoDown, spTimedOut };
    std::vector<int> all{!Moves ? spStands : GoesUp ? spUp : spDown};
    if (NoUp) all.push_back(spNoUp);
    if (NoDown) all.push_back(spNoDown);
    if (TimedOut) all.push_back(spTimedOut);
    return all;
}

std::vector<TLink> TDataServo::Links() {
    enum { ssMoves = 1, ssUp = 2 };
    TLink status(FbName.Field(u"Status"), [this](const TFieldValue& v) {
        const quint32 bits = NumberAs<quint32>(v.Number());
        Moves = bits & ssMoves, GoesUp = bits & ssUp;
    });
    status.Restore = [this] { Moves = GoesUp = false; };
    return {status.Needed(), {FbName.Field(u"AL_NOUP"), &NoUp}, {FbName.Field(u"AL_NODOWN"), &NoDown}};
}

TMenuRows TDataServo::MenuRows() {
    return UnitMenu(*this, FbName, ForceShowDetail);
}

TDataIServo::TDataIServo() {
    edit->Field = u"SP"_s;
    edit->ValueFormat = u"0.00"_s;
    edit->Fill = [this](TPlantOrder& order, const TSetPoint& entry) { order.Set(FbName.Field(u"SP"), entry.Value); };
}

std::vector<TLink> TDataIServo::Links() {
    std::vector<TLink> links{
        {FbName.Field(u"GS"), &Moves},        {FbName.Field(u"AL_NOUP"), &NoUp}, {FbName.Field(u"AL_NODOWN"), &NoDown},
        {FbName.Field(u"AL_TMO"), &TimedOut}, TLink(FbName.Field(u"SP")),        {FbName.Field(u"ADir"), &GoesUp}};
    for (TLink& link : links) link.IsNeeded = true;
    return links;
}

TMenuRows TDataIServo::MenuRows() {
    return {DetailRow(FbName.Name, ForceShowDetail),
            DetailFrameRow(*this),
            {.Caption = u"Изменить уставку"_s, .Action = [this] { OpenEdit(); }}};
}

const TClassInfo TDataServo::Info = Published<TDataServo>("TDataServo", TProtoMnemoElem::Info,
                                                          {
                                                              P<&TDataServo::FbName>("FbName"),
                                                              P<&TDataServo::DetailFramePath>("DetailFramePath"),
                                                              P<&TDataServo::ForceShowDetail>("ForceShowDetail"),
                                                          });

const TClassInfo TDataIServo::Info = Published<TDataIServo>("TDataIServo", TProtoMnemoElem::Info,
                                                            {
                                                                P<&TDataIServo::FbName>("FbName"),
                                                                P<&TDataIServo::DetailFramePath>("DetailFramePath"),
                                                                P<&TDataIServo::ForceShowDetail>("ForceShowDetail"),
                                                            });
