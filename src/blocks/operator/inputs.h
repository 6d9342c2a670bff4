// Values that operators enter on a frame.
#pragma once

#include "blocks/operator/operator_interface.h"

// A number with the range that the frame draws and the narrower one that it accepts.
template <class T>
class TNumberInput : public TValueInput {
public:
    T EdVal = 0, XBmin = 0, XBmax = 0, XBL = 0, XBH = 0;
    TBool XAL, XAH;

    void Start() override;
    void Serve() override;
    void InitFieldState(int n) override;
    void LoadExtra(TByteReader& block, quint32 flags) override;
    QString CheckConfig() override;

protected:
    static std::vector<TFieldRow> Rows();

private:
    void KeepWithin(T low, T high) {
        if (low < high) EdVal = std::clamp(EdVal, low, high);  // without bounds any value will do
    }
    bool IsRangeField(int n) const;
};

class TFBInpFP final : public TFBType<TFBInpFP, TNumberInput<float>> {
public:
    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;
    void ExecCommand(int n) override;
    QString CommandList(TCommandListKind kind) const override {
        return kind == cmdCaptions ? u"Установка значения;"_s : QString();
    }

private:
    void TestBounds();
    float tested = 0;
};

class TFBInpInt final : public TFBType<TFBInpInt, TNumberInput<qint16>> {
public:
    qint16 XDI = 0;
    static TTypeDesc Describe();
    void ExecCommand(int n) override;
};

class TFBInpStr final : public TFBType<TFBInpStr, TValueInput> {
public:
    QString EdVal;
    static TTypeDesc Describe();
};

class TFBBtn final : public TFBType<TFBBtn, TValueInput> {
public:
    TBool EdVal;
    static TTypeDesc Describe();
    void ExecCommand(int n) override;
};
