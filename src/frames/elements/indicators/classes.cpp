#include "frames/elements/classes.h"

#include "frames/elements/indicators/bar_graph.h"
#include "frames/elements/indicators/data_label.h"

TClasses IndicatorClasses() {
    return {&TBarGraph::Info, &TDataBarGraph::Info, &TQvDrawLabel::Info, &TDataLabel::Info};
}
