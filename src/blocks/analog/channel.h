// Analog channels carry 16-bit codes, as words or as signed numbers that are 32768 less. The blocks calculate in words;
// TChannel converts when it reads or writes a signed channel.
#pragma once

#include <optional>

#include "engine/fb.h"

class TChannel {
public:
    void Bind(const TTarget& t) {
        // A trust mode puts a constant there, which is no word field.
        const bool fits = t.Storage == fdtWord || t.Storage == fdtInt || t.IsConstant();
        code = fits ? static_cast<quint16*>(t.Value) : nullptr;
        inverted = t.Storage != fdtWord ? 0x8000 : 0;
    }
    explicit operator bool() const { return code; }
    quint16 Read() const { return *code ^ inverted; }
    void Write(quint16 word) const { *code = word ^ inverted; }

private:
    quint16* code = nullptr;
    quint16 inverted = 0;
};

// The measuring range of a sensor: codes ADMin..ADMax stand for physical values XBmin..XBmax.
struct TAnalogScale {
    double PerCode = 1;
    int ADMin = 0;
    double XBmin = 0;

    // Equal ends would divide by zero: the upper one moves up by one.
    static TAnalogScale Of(quint16& adMin, quint16& adMax, float& xbMin, float& xbMax);

    double Value(double code) const { return (code - ADMin) * PerCode + XBmin; }
    quint16 Code(double value) const { return Limited((value - XBmin) / PerCode, ADMin); }
    double Difference(double codes) const { return codes * PerCode; }
    quint16 DifferenceCode(double value) const { return Limited(value / PerCode, 0); }

private:
    static quint16 Limited(double codes, int offset);
};

// The codes that the analog module behind a reference can deliver or take; containers on the way are followed.
struct TModuleRange {
    const TFB* Module;
    int Min, Max;
};
std::optional<TModuleRange> ModuleRangeOf(const TFB& fb, int reference);

// Adds a finding to text for each end of adMin..adMax that lies outside the module's range.
void CheckModuleRange(const TFB& fb, int reference, int adMin, int adMax, QString& text);
