// What all blocks with one program have in common, whatever block they extend.
#pragma once

#include "engine/device.h"
#include "engine/name_scope.h"
#include "st/calc_host.h"
#include "st/project_compiler.h"

template <class Base>
class TCalcBlock : public Base, public TCalcHost {
public:
    TCalc Calc;

    TCalc* GetCalc() override { return &Calc; }
    std::vector<TStProgram> Programs() override { return {{&Calc, ProgramKind()}}; }
    TSTType ResultType() const override { return ProgramKind(); }
    std::vector<TFBAddr> OwnParams() override {
        std::vector<TFBAddr> own{ResultField() ? TFBAddr(this->AgrNo, this->Index, ResultField()) : TFBAddr()};
        for (int n = 1; n <= this->ChildCount(); ++n) own.push_back(this->RefAt(n));
        return own;
    }

    // The references are the parameters of the program. Only those of the block's own fields survive a change.
    void SetNRefs(int n) override {
        this->Refs.resize(size_t(std::min(n, this->ChildCount())));
        this->Refs.resize(size_t(n));
        Calc.SetParamCount(n);
    }
    const TRefInfo* RefInfo(int n) const override { return n > 0 ? Calc.ParamInfo(n, this->Refs) : nullptr; }
    void InitRefs() override {
        Base::InitRefs();
        Calc.Params[0] = ResultField() ? this->Field(ResultField()) : TTarget();
        for (int n = 1; n <= this->RefCount(); ++n) Calc.Params[size_t(n)] = this->RefTarget(n);
        if (this->GetCalc() == &Calc && (Calc.Text.isEmpty() || !RecompiledForNewRefs(*this))) Calc.Link();
    }

    void Start() override {
        Base::Start();
        const TCalc& calc = *this->GetCalc();
        Assert(calc.State == 0 || calc.State == ProgramKind(), u"Программа другого вида в "_s + this->Name());
    }

    void LoadExtra(TByteReader& block, quint32 flags) override {
        if (!block.AtEnd()) Calc.Load(block, flags);
    }
    void SaveExtra(TByteWriter& block, quint32 flags) override { Calc.Save(block, flags); }
    QStringList Definitions() const override { return Base::Definitions() << u"@program"_s; }
    void Define(const QString& what, const QString& text) override {
        if (what == u"program")
            Calc.Text = text;
        else
            Base::Define(what, text);
    }

    QString GetExtraText() const override { return JoinLines(Base::GetExtraText(), Calc.Text); }
    bool CodeFitsOnline() const override { return Calc.FitsLowerLevel(this->Device()->QxcMaxOnlineData); }
    QString CheckConfig() override {
        QString text = JoinLines(Base::CheckConfig(), CheckPrograms());
        AddLine(text, FindFieldNameClashes(*this));
        return text;
    }

protected:
    virtual TSTType ProgramKind() const { return stFB; }
    virtual int ResultField() const { return 0; }  // takes the value of a program that yields one
    virtual QString CheckPrograms() { return CheckProgramsOf(*this); }
    // A fault switches the calculator off until it is compiled again; the plant goes on.
    void RunProgram(QStringView where) {
        Guarded(where, this, [this] { Calc.Exec(); });
    }
};
