#include "frames/elements/fields/check_box.h"

#include <QCheckBox>
#include <QStyleOptionButton>

namespace {

class TPlantCheck : public QCheckBox {
public:
    TPlantCheck(TCheckBox& owner, QWidget* parent) : QCheckBox(parent), owner(owner) { setAutoFillBackground(true); }

private:
    void nextCheckState() override {
        Operate([this] { owner.Toggle(); });
    }
    bool hitButton(const QPoint& at) const override { return rect().contains(at); }
    // An empty box would read as "off".
    void paintEvent(QPaintEvent* e) override {
        QCheckBox::paintEvent(e);
        if (!owner.IsBlank()) return;
        QStyleOptionButton o;
        initStyleOption(&o);
        const QRect box = style()->subElementRect(QStyle::SE_CheckBoxIndicator, &o, this);
        QPainter p(this);
        p.fillRect(box.adjusted(2, 2, -2, -2), clSilver.Q());
        DrawSilhouette(p, {}, box);
    }

    TCheckBox& owner;
};

}  // namespace

QWidget* TCheckBox::MakeWidget(QWidget* parent) {
    return new TPlantCheck(*this, parent);
}

void TCheckBox::ShowState() {
    TWindowElem::ShowState();
    auto* box = static_cast<QCheckBox*>(Widget());
    box->setText(Caption);
    box->setShortcut({});  // an "&" in the caption would give Alt and a letter the power of a click
    box->setLayoutDirection(Alignment == taLeftJustify ? Qt::RightToLeft : Qt::LeftToRight);
    box->setChecked(Checked);
}

// Until the plant says who sits here, it is an operator.
void TDataCheckBox::Loaded() {
    if (!IsDesigning()) ValuesTaken();
}

void TDataCheckBox::ForgetValues() {
    TBound::ForgetValues();
    hasValue = Checked = false;
}

std::vector<TLink> TDataCheckBox::Links() {
    isAllowed = EnableLink.FieldName.IsEmpty();  // a lock that is not found holds
    level = OperatorLevel();
    ValuesTaken();
    SetVisible(true);
    const auto takeMark = [this](const TFieldValue& v) {
        hasValue = !LacksValue(v);
        Checked = bool(v.Raw) != InvertData;
    };
    const auto takeAllowed = [this](const TFieldValue& v) {
        isAllowed = bool(v.Raw) != InvertEnable;
        ValuesTaken();
    };
    const auto takeLevel = [this](const TFieldValue& v) {
        level = quint8(v.Raw);
        ValuesTaken();
    };
    return {{DataLink.FieldName.Name, takeMark},
            TLink(EnableLink.FieldName.Name, takeAllowed).Lock(),
            VisibleWhile(*this, VisibleLink.FieldName.Name, !InvertVisible),
            TLink(AccessLevelPath, takeLevel).Lock().OrNone()};
}

void TDataCheckBox::Toggle() {
    if (!ReadOnly) TPlantOrder(*this).Set(DataLink.FieldName.Name, Checked == InvertData).Send();
}

const TClassInfo TCheckBox::Info = Published<TCheckBox>("TCheckBox", TWindowElem::Info,
                                                        {
                                                            P<&TCheckBox::Alignment>("Alignment"),
                                                            P<&TCheckBox::Caption>("Caption"),
                                                        });
const TClassInfo TDataCheckBox::Info = Published<TDataCheckBox>("TDataCheckBox", TCheckBox::Info,
                                                                {
                                                                    P<&TDataCheckBox::DataLink>("DataLink"),
                                                                    P<&TDataCheckBox::EnableLink>("EnableLink"),
                                                                    P<&TDataCheckBox::VisibleLink>("VisibleLink"),
                                                                    P<&TDataCheckBox::Access>("Access"),
                                                                    P<&TDataCheckBox::InvertData>("InvertData"),
                                                                    P<&TDataCheckBox::InvertEnable>("InvertEnable"),
                                                                    P<&TDataCheckBox::InvertVisible>("InvertVisible"),
                                                                    P<&TDataCheckBox::ReadOnly>("ReadOnly"),
                                                                });
const TClassInfo TVOLQDiscreteSwitch::Info =
    Published<TVOLQDiscreteSwitch>("TVOLQDiscreteSwitch", TDataCheckBox::Info, {});
