// Raw slurry as the laboratory describes it, and the law by which slurries mix. Blocks and the mixing libraries share
// this header, so it needs nothing but the standard library.
#pragma once

#include <array>
#include <cmath>
#include <optional>

// The order of cards and library records. The fields of blocks have another one, so an oxide is always named.
enum TOxide { oxCa, oxSi, oxAl, oxMg, oxK, oxS, oxFe };
constexpr std::array AllOxides{oxCa, oxSi, oxAl, oxMg, oxK, oxS, oxFe};
constexpr std::array OxidesInFieldOrder{oxCa, oxFe, oxSi, oxAl, oxMg, oxS, oxK};
using TOxides = std::array<float, AllOxides.size()>;  // per cent of the dry mass

// The lime saturation factor is LimeOf / SaturatingLimeOf.
inline double LimeOf(const TOxides& c) {
    return c[oxCa] - 1.65 * c[oxAl] - 0.35 * c[oxFe];
}
inline double SaturatingLimeOf(const TOxides& c) {
    return 2.8 * c[oxSi];
}

struct TSlurry {
    float Dens = 0;  // t/m³
    float Wet = 0;   // per cent of the wet mass
    TOxides Oxides = {};
    float KH = 0, P = 0, N = 0;  // lime saturation factor, alumina modulus, silica modulus

    double DryDensity() const { return Dens * (1 - Wet / 100.0); }

    // A modulus without a divisor is 0, and so is one that no float can hold.
    void CalcModuli() {
        constexpr float trace = 0.0001f;
        const auto ratio = [](bool defined, double a, double b) {
            const float value = defined ? float(a / b) : 0;
            return std::isfinite(value) ? value : 0;
        };
        const double si = Oxides[oxSi], al = Oxides[oxAl], fe = Oxides[oxFe];
        KH = ratio(std::abs(si) > trace, LimeOf(Oxides), SaturatingLimeOf(Oxides));
        P = ratio(std::abs(fe) > trace, al, fe);
        N = ratio(al + fe > 2 * trace, si, al + fe);
    }

    bool IsFinite() const {
        double sum = double(Dens) + Wet + KH + P + N;
        for (const float content : Oxides) sum += content;
        return std::isfinite(sum);
    }
};

// The mixing law: volumes and masses add up, and an oxide is the mean weighted by the dry masses.
class TSlurryMix {
public:
    void Add(const TSlurry& slurry, double volume) {
        const double dry = slurry.DryDensity() * volume;
        totalVolume += volume;
        wetMass += slurry.Dens * volume;
        dryMass += dry;
        for (const TOxide oxide : AllOxides) weighted[oxide] += slurry.Oxides[oxide] * dry;
    }
    double Volume() const { return totalVolume; }
    double WetMass() const { return wetMass; }
    double DryMass() const { return dryMass; }

    // Nothing for a mix without volume or mass; what it gives is finite.
    std::optional<TSlurry> Result() const {
        if (totalVolume == 0 || wetMass == 0 || dryMass == 0) return {};
        TSlurry mix{float(wetMass / totalVolume), float((wetMass - dryMass) / wetMass * 100)};
        for (const TOxide oxide : AllOxides) mix.Oxides[oxide] = float(weighted[oxide] / dryMass);
        mix.CalcModuli();
        return mix.IsFinite() ? std::optional(mix) : std::nullopt;
    }

private:
    double totalVolume = 0, wetMass = 0, dryMass = 0;
    std::array<double, AllOxides.size()> weighted = {};
};
