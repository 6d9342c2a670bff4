#include "frames/elements/classes.h"

#include "frames/elements/indicators/bar_graph.h"
#include "frames/elements/indicators/broken_line.h"
#include "frames/elements/indicators/clock_label.h"
#include "frames/elements/indicators/data_label.h"
#include "frames/elements/indicators/sound_gen.h"
#include "frames/elements/indicators/state_label.h"

TClasses IndicatorClasses() {
    return {&TBarGraph::Info,   &TDataBarGraph::Info,   &TQvDrawLabel::Info,    &TDataLabel::Info,
            &TBrokenLine::Info, &TDataBrokenLine::Info, &TDataSmartLabel::Info, &TDataAlarmViewer::Info,
            &TSoundGen::Info,   &TQvDateTimeLabel::Info};
}
