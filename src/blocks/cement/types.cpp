#include "blocks/cement/laboratory/analysis_history.h"
#include "blocks/cement/laboratory/dose_history.h"
#include "blocks/cement/laboratory/spectrometer.h"
#include "blocks/cement/laboratory/time_cut_offs.h"
#include "blocks/cement/machines/chamber_pump.h"
#include "blocks/cement/machines/mode_time_counter.h"
#include "blocks/cement/machines/pump_supervisor.h"
#include "blocks/cement/machines/servo.h"
#include "blocks/cement/messages.h"
#include "blocks/cement/portion_queue.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterCementTypes() {
    RegisterFBTypes<TFBPortion, TFbMessages>();
    RegisterFBTypes<TFBLabX, TDosesHistory, TFbAnalysManager, TFbTimeCutOffs>();
    RegisterFBTypes<TIServo, TPKN, TPKN1, TManAutoCounter>();
}
