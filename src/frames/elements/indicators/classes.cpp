#include "frames/elements/classes.h"

#include "frames/elements/indicators/bar_graph.h"

TClasses IndicatorClasses() {
    return {&TBarGraph::Info, &TDataBarGraph::Info};
}
