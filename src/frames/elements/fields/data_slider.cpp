#include "frames/elements/fields/data_slider.h"

void TVolqSlider::ForgetValues() {
    TBound::ForgetValues();
    told = 0;
    ShowPlant();
}

// A value that the plant has not told back may never have arrived.
void TVolqSlider::Unbind() {
    TBound::Unbind();
    if (!IsPressed()) ShowPlant();
}

void TVolqSlider::Refresh() {
    TBound::Refresh();
    ValuesTaken();
}

std::vector<TLink> TVolqSlider::Links() {
    SetEnabled(true);
    const auto take = [this](const TFieldValue& v) {
        told = v.Number();
        isBehind = true;
    };
    return {TLink(FieldIdentity.FittingPath(), take).Needed(), EnabledWhile(*this, LockIdentity.FittingPath())};
}

void TVolqSlider::ValuesTaken() {
    if (isBehind && !IsPressed() && !echo.IsAwaited()) ShowPlant();
}

// Only what the operator sets is rounded to the step.
void TVolqSlider::ShowPlant() {
    isBehind = isKeyed = false;
    echo.End();
    AValue = told;
    Repaint(ClientRect());
}

void TVolqSlider::Change() {
    const TComponentPtr alive(this);
    isBehind = true;
    isKeyed = false;
    if (TPlantOrder(*this).Set(FieldIdentity.FieldName.Name, AValue).Send())
        echo.Begin();
    else if (alive)
        ShowPlant();
}

bool TVolqSlider::KeyDown(int key) {
    if (!TBound::KeyDown(key)) return false;
    return isKeyed = true;
}

void TVolqSlider::KeyboardLeft() {
    if (isKeyed && !IsPressed()) ShowPlant();
}

void TVolqSlider::CheckDesign(QStringList& problems) {
    const QString& name = FieldIdentity.FieldName.Name;
    if (FieldIdentity.IsBroken())
        problems << Format(u"%s - неверная привязка к полю.", name);
    else if (!FieldIdentity.FieldName.IsEmpty() && !IsWritableTag(name))
        problems << Format(u"Поле %s не может быть установлено.", name);
}

const TClassInfo TVolqSlider::Info = Published<TVolqSlider>("TVolqSlider", TProtoSlider::Info,
                                                            {
                                                                P<&TVolqSlider::Enabled>("Enabled").Never(),
                                                                P<&TVolqSlider::FieldIdentity>("FieldIdentity"),
                                                                P<&TVolqSlider::LockIdentity>("LockIdentity"),
                                                            });
