// Every limit of a card is linear in the volumes once it is multiplied by the dry mass of the blend, so the doses are
// the answer of a linear programme. How closely the moduli can be met is found by bisection around that programme.
#include "mixing/blend.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <functional>
#include <glpk.h>
#include <limits>

namespace {

using TComponents = std::vector<TBlendComponent>;

// The budget is the thread's own processor time, so that a loaded machine gives the same doses, only later. GLPK's
// limits go by the wall clock: they only end a solver that has stalled.
constexpr std::chrono::milliseconds timeBudget{200};
constexpr int stalledAfterMs = 10000, stalledAfterPivots = 10000;
constexpr int bisections = 10;
constexpr double leastFirstFill = 1;  // m³; into an empty receiver nothing at all would meet every limit

std::chrono::nanoseconds ThreadTime() {
    timespec used{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
    return std::chrono::seconds(used.tv_sec) + std::chrono::nanoseconds(used.tv_nsec);
}

bool AllFinite(std::initializer_list<float> values) {
    return std::ranges::all_of(values, [](float value) { return std::isfinite(value); });
}

// Within what the rounding to floats explains.
bool Between(double least, double value, double most) {
    const double slack = 1e-5 * std::max(std::abs(value), 0.1);
    return value >= least - slack && value <= most + slack;
}

TBlendAnswer MixVolumes(const TComponents& components, std::vector<float> volumes) {
    TSlurryMix mix;
    for (size_t i = 0; i < components.size(); ++i) {
        if (!components[i].TakesPart()) volumes[i] = 0;
        if (!(volumes[i] >= 0)) return {mixNoSolution};
        if (components[i].TakesPart()) mix.Add(components[i].Slurry, volumes[i]);
    }
    if (mix.Volume() == 0) return {mixNoVolume};
    const std::optional<TSlurry> slurry = mix.Result();
    if (!slurry || !AllFinite({float(mix.Volume()), float(mix.WetMass()), float(mix.DryMass())}))
        return {mixNoSolution};
    return {mixDone, std::move(volumes), mix, *slurry};
}

// ── The card ────────────────────────────────────────────────────────────────────────────────────────────────────────

bool IsFinite(const TTechCardRecord& card) {
    return std::ranges::all_of(AllOxides,
                               [&](TOxide o) {
                                   return AllFinite({card.LB[o], card.HB[o]});
                               }) &&
           AllFinite({card.KH, card.P, card.N, card.DevKH, card.DevP, card.DevN});
}

// A limit holds when the sum of this over the components, weighted by their dry masses, is not above 0. The reach is
// the part of the card's deviations that is allowed.
using TLimit = std::function<double(const TOxides&, double reach)>;

std::vector<TLimit> LimitsOf(const TTechCardRecord& card) {
    std::vector<TLimit> limits;
    for (const TOxide o : AllOxides) {
        if (card.HB[o] <= card.LB[o]) continue;
        limits.push_back([&card, o](const TOxides& c, double) { return double(c[o]) - card.HB[o]; });
        limits.push_back([&card, o](const TOxides& c, double) { return double(card.LB[o]) - c[o]; });
    }
    using TTerm = double (*)(const TOxides&);
    const auto modulus = [&](TTerm above, TTerm below, double target, double deviation) {
        if (deviation == 0) return;
        for (const int side : {1, -1})
            limits.push_back([=](const TOxides& c, double reach) {
                return side * (above(c) - (target + side * reach * deviation) * below(c));
            });
    };
    modulus(LimeOf, SaturatingLimeOf, card.KH, card.DevKH);
    modulus([](const TOxides& c) -> double { return c[oxAl]; }, [](const TOxides& c) -> double { return c[oxFe]; },
            card.P, card.DevP);
    modulus([](const TOxides& c) -> double { return c[oxSi]; },
            [](const TOxides& c) { return double(c[oxAl]) + c[oxFe]; }, card.N, card.DevN);
    return limits;
}

bool MeetsCard(const TSlurry& slurry, const TTechCardRecord& card, double reach) {
    const auto near = [&](double value, double target, double deviation) {
        return deviation == 0 || Between(target - reach * deviation, value, target + reach * deviation);
    };
    const auto inRange = [&](TOxide o) {
        return card.HB[o] <= card.LB[o] || Between(card.LB[o], slurry.Oxides[o], card.HB[o]);
    };
    return std::ranges::all_of(AllOxides, inRange) && near(slurry.KH, card.KH, card.DevKH) &&
           near(slurry.P, card.P, card.DevP) && near(slurry.N, card.N, card.DevN);
}

// ── The programme ───────────────────────────────────────────────────────────────────────────────────────────────────

struct TSolverFault {};

// GLPK keeps its state for each thread, and ends the process on a fault unless its hook leaves another way.
struct TSolverScope {
    TSolverScope() {
        glp_term_out(GLP_OFF);
        glp_error_hook([](void*) { throw TSolverFault(); }, nullptr);
    }
    ~TSolverScope() { glp_free_env(); }  // frees the problem too
    TSolverScope(const TSolverScope&) = delete;
};

// One problem and its basis serve all steps of the bisection. Its first columns are the doses, its first rows the
// card's limits; GLPK counts both from 1.
class TBlendProgramme {
public:
    TBlendProgramme(const TComponents& components, const TTechCardRecord& card, TBlendProblem problem)
        : components(components), card(card), limits(LimitsOf(card)), portion(problem == bpPortion) {
        for (size_t i = 0; i < components.size(); ++i) {
            const TBlendComponent& c = components[i];
            if (c.Use == umDosed) doses.push_back({i});
            if (c.Use == umFull || c.Use == umReceiver) constants.Add(c.Slurry, c.Volume);
            if (c.Use == (portion ? umReceiver : umDosed)) mostTotal = std::min<double>(mostTotal, c.Available);
        }
        for (TDose& dose : doses) Bound(dose);
        if (!doses.empty() && !HasNoVolume()) State();
    }

    bool HasNoVolume() const {
        if (!portion && !doses.empty()) return mostTotal <= 0;
        return constants.Volume() == 0 &&
               std::ranges::none_of(doses, [&](const TDose& d) { return components[d.Component].Available > 0; });
    }
    bool HasTimeLeft() const { return ThreadTime() < deadline; }

    // Doses that have been checked by the mixing law: the best ones, or else the first that are found.
    std::optional<TBlendAnswer> Solve(double reach, bool best) {
        std::vector<float> volumes;
        for (const TBlendComponent& c : components) volumes.push_back(c.Volume);
        if (lp && !FindDoses(reach, best, volumes)) return {};
        TBlendAnswer answer = MixVolumes(components, std::move(volumes));
        if (answer.Code != mixDone || !MeetsCard(answer.Slurry, card, reach) || !MeetsVolumes(answer)) return {};
        answer.Criterion = float(reach);
        return answer;
    }

private:
    struct TDose {
        size_t Component = 0;
        double Least = 0, Most = 0;
    };

    void Bound(TDose& dose) const {
        const TBlendComponent& c = components[dose.Component];
        // A basin without an analysis would meet every limit, and so be taken to make up the volume.
        if (c.Slurry.Dens <= 0 || c.Slurry.DryDensity() < 0) return;
        const double least = portion ? std::max(c.LeastDose, 0.f) : 0;
        const double most = portion ? std::min<double>(c.Available, mostTotal - constants.Volume()) : mostTotal;
        if (most >= least) dose.Least = least, dose.Most = most;
    }

    void State() {
        const bool firstFill = portion && constants.DryMass() <= 0;
        const int count = int(doses.size());
        lp = glp_create_prob();
        glp_set_obj_dir(lp, firstFill ? GLP_MAX : GLP_MIN);
        glp_add_cols(lp, count);
        if (!limits.empty()) glp_add_rows(lp, int(limits.size()));

        const std::vector<double> sum(doses.size(), 1);
        if (!portion) AddRow(sum, GLP_FX, mostTotal);
        if (portion && std::isfinite(mostTotal)) AddRow(sum, GLP_UP, mostTotal - constants.Volume());
        if (firstFill) AddRow(sum, GLP_LO, leastFirstFill);
        for (int column = 1; column <= count; ++column) {
            const TDose& dose = doses[size_t(column - 1)];
            const TBlendComponent& c = components[dose.Component];
            glp_set_col_bnds(lp, column, dose.Most > 0 ? GLP_DB : GLP_FX, 0, dose.Most);
            glp_set_obj_coef(lp, column, portion ? 1 : 0);
            if (c.LeastShare > 0) AddShareRow(column, GLP_LO, c.LeastShare);
            if (c.MostShare < 1) AddShareRow(column, GLP_UP, c.MostShare);
            if (dose.Least > 0) AddSwitch(column, dose);
        }
    }

    void SetRow(int row, const std::vector<double>& factors, int kind, double bound) {
        std::vector<int> columns{0};
        std::vector<double> values{0};
        for (size_t i = 0; i < factors.size(); ++i)
            if (factors[i] != 0) columns.push_back(int(i + 1)), values.push_back(factors[i]);
        glp_set_mat_row(lp, row, int(columns.size() - 1), columns.data(), values.data());
        glp_set_row_bnds(lp, row, kind, bound, bound);
    }
    void AddRow(const std::vector<double>& factors, int kind, double bound) {
        SetRow(glp_add_rows(lp, 1), factors, kind, bound);
    }

    void AddShareRow(int column, int kind, double share) {
        std::vector<double> factors(doses.size(), -share);
        factors[size_t(column - 1)] += 1;
        AddRow(factors, kind, portion ? share * constants.Volume() : 0);
    }

    // A binary column that is 1 when the basin gives a dose at all.
    void AddSwitch(int column, const TDose& dose) {
        const int on = glp_add_cols(lp, 1);
        glp_set_col_kind(lp, on, GLP_BV);
        std::vector<double> factors(size_t(on), 0);
        factors[size_t(column - 1)] = 1;
        factors.back() = -dose.Least;
        AddRow(factors, GLP_LO, 0);
        factors.back() = -dose.Most;
        AddRow(factors, GLP_UP, 0);
    }

    void StateLimits(double reach) {
        int row = 0;
        for (const TLimit& limit : limits) {
            std::vector<double> factors;
            double given = 0;
            for (const TBlendComponent& c : components) {
                if (!c.TakesPart()) continue;
                const double factor = limit(c.Slurry.Oxides, reach) * c.Slurry.DryDensity();
                if (c.Use == umDosed)
                    factors.push_back(factor);
                else
                    given += factor * c.Volume;
            }
            SetRow(++row, factors, GLP_UP, -given);
        }
    }

    bool SolveRelaxed() {
        glp_smcp options;
        glp_init_smcp(&options);
        options.msg_lev = GLP_MSG_OFF;
        options.meth = GLP_DUALP;
        options.it_lim = stalledAfterPivots;
        int fault = glp_simplex(lp, &options);
        if (fault) {  // the changed rows have made the old basis singular
            glp_std_basis(lp);
            fault = glp_simplex(lp, &options);
        }
        return !fault && glp_get_status(lp) == GLP_OPT;
    }

    bool SolveWithSwitches(bool best) {
        glp_iocp options;
        glp_init_iocp(&options);
        options.msg_lev = GLP_MSG_OFF;
        options.tol_int = 1e-9;
        options.tm_lim = stalledAfterMs;
        struct TSearch {
            const TBlendProgramme& Programme;
            bool ForTheBest;
        } search{*this, best};
        options.cb_info = &search;
        options.cb_func = [](glp_tree* tree, void* info) {
            const auto& [programme, forTheBest] = *static_cast<const TSearch*>(info);
            const int reason = glp_ios_reason(tree);
            if ((reason == GLP_IBINGO && !forTheBest) || (reason == GLP_IBRANCH && !programme.HasTimeLeft()))
                glp_ios_terminate(tree);
        };
        glp_intopt(lp, &options);
        return glp_mip_status(lp) == GLP_OPT || glp_mip_status(lp) == GLP_FEAS;
    }

    bool FindDoses(double reach, bool best, std::vector<float>& volumes) {
        constexpr double noise = 1e-7;  // m³
        StateLimits(reach);
        if (!SolveRelaxed()) return false;
        bool tooSmall = false;
        for (int column = 1; const TDose& dose : doses) {
            const double volume = glp_get_col_prim(lp, column++);
            tooSmall |= volume > noise && volume < dose.Least - noise;
        }
        if (tooSmall && !SolveWithSwitches(best)) return false;
        for (int column = 1; const TDose& dose : doses) {
            const double volume = (tooSmall ? glp_mip_col_val : glp_get_col_prim)(lp, column++);
            const bool none = volume <= std::max(noise, dose.Least / 2);
            volumes[dose.Component] = none ? 0 : float(std::clamp(volume, dose.Least, dose.Most));
        }
        return true;
    }

    bool MeetsVolumes(const TBlendAnswer& answer) const {
        double added = 0;
        for (const TDose& dose : doses) added += answer.Volumes[dose.Component];
        const double total = portion ? answer.Mix.Volume() : added;
        const auto meetsShare = [&](const TDose& dose) {
            const TBlendComponent& c = components[dose.Component];
            return Between(c.LeastShare, answer.Volumes[dose.Component] / total, c.MostShare);
        };
        return Between(portion || doses.empty() ? 0 : mostTotal, total, mostTotal) &&
               std::ranges::all_of(doses, meetsShare);
    }

    const std::chrono::nanoseconds deadline = ThreadTime() + timeBudget;
    const TSolverScope solver;
    const TComponents& components;
    const TTechCardRecord& card;
    const std::vector<TLimit> limits;
    const bool portion;
    std::vector<TDose> doses;
    TSlurryMix constants;                                        // the full drains and the receiver
    double mostTotal = std::numeric_limits<double>::infinity();  // of a portion's blend; a flow's doses sum up to it
    glp_prob* lp = nullptr;                                      // nil without doses: the blend is only judged
};

TBlendAnswer FindClosestBlend(TBlendProgramme& programme) {
    if (programme.HasNoVolume()) return {mixNoVolume};
    std::optional<TBlendAnswer> found = programme.Solve(1, false);
    if (!found) return {mixNoSolution};
    const auto improves = [&](double reach, bool best) {
        std::optional<TBlendAnswer> next = programme.HasTimeLeft() ? programme.Solve(reach, best) : std::nullopt;
        if (next) found = next;
        return next.has_value();
    };
    if (!improves(0, false)) {
        double tooClose = 0;
        for (int step = 0; step < bisections; ++step)
            if (const double reach = (tooClose + found->Criterion) / 2; !improves(reach, false)) tooClose = reach;
    }
    improves(found->Criterion, true);
    return *found;
}

}  // namespace

TBlendAnswer MixComponents(const TComponents& components) {
    std::vector<float> volumes;
    for (const TBlendComponent& c : components) volumes.push_back(c.Volume);
    return MixVolumes(components, std::move(volumes));
}

TBlendAnswer OptimiseBlend(const TComponents& components, const TTechCardRecord* card, TBlendProblem problem) {
    const auto usable = [](const TBlendComponent& c) {
        return !c.TakesPart() ||
               (c.Slurry.IsFinite() && AllFinite({c.Volume, c.LeastDose, c.Available, c.LeastShare, c.MostShare}));
    };
    if (!card || !IsFinite(*card) || !std::ranges::all_of(components, usable)) return {mixNoSolution};
    if (card->DevKH < 0 || card->DevP < 0 || card->DevN < 0) return {mixNegativeDeviation};
    try {
        TBlendProgramme programme(components, *card, problem);
        return FindClosestBlend(programme);
    } catch (const TSolverFault&) {
        return {mixNoSolution};
    }
}
