#include "blocks/operator/inputs.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "engine/naming.h"

template <class T>
std::vector<TFieldRow> TNumberInput<T>::Rows() {
    using I = TNumberInput<T>;
    return {F<&I::EdVal>(u"EdVal"_s, u"Последнее введенное значение"_s, dtSavedDirective),
            F<&I::XBmin>(u"XBmin"_s, u"Минимум диапазона"_s, dtTuning),
            F<&I::XBmax>(u"XBmax"_s, u"Максимум диапазона"_s, dtTuning),
            F<&I::XBL>(u"XBL"_s, u"Минимально допустимая граница"_s, dtTuning),
            F<&I::XBH>(u"XBH"_s, u"Максимально допустимая граница"_s, dtTuning),
            F<&I::XAL>(u"XAL"_s, u"Выход за нижнюю границу"_s, dtAlarm),
            F<&I::XAH>(u"XAH"_s, u"Выход за верхнюю границу"_s, dtAlarm)};
}

// The drawn range is widened to hold the accepted range and a tenth more.
template <class T>
void TNumberInput<T>::Start() {
    TValueInput::Start();
    using Wide = std::conditional_t<std::is_integral_v<T>, int, double>;
    const Wide spare = std::abs((Wide(XBH) - XBL) / 10);
    if (XBL < XBmin) XBmin = Narrow<T>(XBL - spare);
    if (XBmax < XBH) XBmax = Narrow<T>(XBH + spare);
    KeepWithin(XBL, XBH);
}

// The settings file has brought back what was last entered, perhaps in a wider range. What lies outside the bounds was
// confirmed by its operator.
template <class T>
void TNumberInput<T>::Serve() {
    if (!Ok) KeepWithin(XBmin, XBmax);
    TValueInput::Serve();
}

template <class T>
bool TNumberInput<T>::IsRangeField(int n) const {
    const TTypeInfo& rows = TypeInfo();
    return n == rows.FindField<&TNumberInput::XBmin>() || n == rows.FindField<&TNumberInput::XBmax>();
}

// Frames draw the range, so it always travels to the upper level, whatever the project says.
template <class T>
void TNumberInput<T>::InitFieldState(int n) {
    TValueInput::InitFieldState(n);
    if (IsRangeField(n)) States[size_t(n - 1)].Transfer = true;
}
template <class T>
void TNumberInput<T>::LoadExtra(TByteReader& block, quint32 flags) {
    TValueInput::LoadExtra(block, flags);
    for (int n = 1; n <= int(States.size()); ++n)
        if (IsRangeField(n)) States[size_t(n - 1)].Transfer = true;
}

template <class T>
QString TNumberInput<T>::CheckConfig() {
    QString text = TValueInput::CheckConfig();
    if (XBmin >= XBmax && XBL >= XBH)
        AddLine(text, Format(u"В %s не задан диапазон (XBmin и XBmax): оператор не сможет ввести ни одного числа",
                             DescribeFB(this)));
    return text;
}

TTypeDesc TFBInpFP::Describe() {
    std::vector<TFieldRow> rows = Rows();
    for (TFieldRow& row : rows)
        if (row.DataType == dtAlarm) row.AlarmLevel = 4;
    rows.push_back(F<&TFBInpFP::Command>(u"Command"_s, u"Ввод уставки"_s, dtCommandSU));
    return {{fkOperator, 4}, fbLink, std::move(rows)};
}

void TFBInpFP::Start() {
    tested = EdVal;
    TNumberInput::Start();
}

void TFBInpFP::TestBounds() {
    tested = EdVal;
    XAL = EdVal < XBL;
    XAH = EdVal > XBH;
}

void TFBInpFP::ExecCommand(int n) {
    TNumberInput::ExecCommand(n);
    TestBounds();
}

void TFBInpFP::Serve() {
    TNumberInput::Serve();
    if (EdVal != tested) TestBounds();
}

TTypeDesc TFBInpInt::Describe() {
    std::vector<TFieldRow> rows = Rows();
    rows.push_back(F<&TFBInpInt::XDI>(
                       u"XDI"_s, u"Допустимое динамическое отклонение от последнего введенного значения"_s, dtTuning)
                       .Before<&TFBInpInt::XAL>());
    return {{fkOperator, 5}, fbLink, std::move(rows)};
}

void TFBInpInt::ExecCommand(int n) {
    XAL = Command & 2;
    XAH = Command & 4;
    TNumberInput::ExecCommand(n);
}

TTypeDesc TFBInpStr::Describe() {
    return {{fkOperator, 6},
            fbUpperOnly,
            {F<&TFBInpStr::EdVal>(u"EdVal"_s, u"Последнее введенное значение"_s, dtSetPoint)}};
}

TTypeDesc TFBBtn::Describe() {
    static const TValueNames names{{u"Отжата"_s, u"Нажата"_s}, {}};
    return {
        {fkOperator, 1},
        fbLink,
        {Again<TInterf>(u"Command").Names(names), F<&TFBBtn::EdVal>(u"EdVal"_s, u"Была нажата кнопка"_s, dtCommand)}};
}

void TFBBtn::ExecCommand(int n) {
    if (IsField<&TFBObj::Command>(n)) TValueInput::ExecCommand(n);
    EdVal = false;
}
