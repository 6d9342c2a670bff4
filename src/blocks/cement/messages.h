// Turns Boolean fields of other blocks into messages for the operator: message n watches reference n.
#pragma once

#include <array>

#include "engine/fb.h"

class TFbMessages final : public TFBType<TFbMessages, TFB> {
public:
    static constexpr int MaxMessages = 255;
    enum TEdge : quint8 { whenSet, whenReset };

    struct TWatch {
        QString Text;
        quint8 Kind = 0;  // its level; 0: it is switched off
        TEdge Edge = whenSet;
        TIn<TBool> Value;
        bool Last = false;
    };

    static TTypeDesc Describe() { return {{fkService, 16}}; }
    void SetNRefs(int n) override;  // the messages beyond n are kept
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void Serve() override;
    std::optional<TMsgInfo> MessageInfo(int n) const override;
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return {u"@message LEVEL set|reset TEXT"_s}; }

    void DeleteMessage(int n);  // those behind it move up with their references; the caller binds them anew
    TWatch& Message(int n) { return watches.at(size_t(n - 1)); }
    const TWatch& Message(int n) const { return watches.at(size_t(n - 1)); }

private:
    std::array<TWatch, MaxMessages> watches;
};
