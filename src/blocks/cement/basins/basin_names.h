// The words of the basin complex: kinds and phases of basins, the events between them and the complex, and what forms
// call them. The numbers stand in fields, so frames and programs know them.
#pragma once

#include "engine/declare.h"

enum TBasType : quint8 {
    basUndefined,
    basVertical,    // filled by the mills, drained in doses
    basHorizontal,  // receives the doses
    basAgitator,    // fed by the horizontal ones
    basCalculated,  // holds only the result of a calculation
};

// What the two valves of a basin say.
enum TBasState : quint8 { bvUndefined, bvFilling, bvDraining, bvWaiting, bvBothOpen };

enum TBasinStep : quint8 {
    phUndefined,
    phWaiting,
    phBeginFilling,
    phOpenInlet,
    phAwaitInletOpen,
    phFillToAirLevel,
    phFilling,
    phEndFilling,
    phCloseInlet,
    phAwaitInletClosed,
    phAwaitAirOff,
    phAwaitOutletClosed,
    phBeginDraining,
    phOpenOutlet,
    phAwaitDrainSignal,
    phAwaitOutletOpen,
    phDraining,
    phAwaitDose,
    phEndDraining,
    phAwaitStopSignal,
    phCloseOutlet,
    phAwaitReceiverOpen,
    phAwaitReceiverClosed,
    phAwaitReceiverDrained,
    phDoseDone,
};

// The bits of a basin's field Ready.
enum TReadyFlag : quint8 {
    rdLevelSettled = 1 << 0,
    rdOxides = 1 << 1,
    rdWetAndDensity = 1 << 2,
    rdFixed = 1 << 3,
    rdAllAnalyses = rdOxides | rdWetAndDensity | rdFixed,
};

// A basin may be drained before its analysis has come; the receiver's chemistry then waits for it.
enum TAdvSinkState : quint8 { advNone, advMarked, advUsed };

enum THmState : quint8 { hmAbsent, hmRunning, hmStopped };

// The bits of the complex's field VIMs.
enum TComplexEvent : quint8 {
    vmReceiverChosen,
    vmReceiverOpen,
    vmDoseDrained,
    vmDosingEnds,
    vmNoRoom,  // also says that the pumps have changed; nothing follows from either
    vmCalcDoses = 8,
    vmStartDosing,
    vmDrainHorizontal = 11,
    vmCloseHorizontal,
    vmHorizontalClosed,
    vmEmptinessEntered,
    vmVolumeEntered,
    vmCloseOtherFeeds,
    vmDeadRestEntered,
    vmOpenFeed,
    vmCloseFeed,
    vmSetCandidate,
    vmChooseNextToFill,
    vmInterruptDosing,
    vmTransferDoses,
    vmFixAnalyses,
};
constexpr int ComplexEventCount = vmFixAnalyses + 1;

extern const TValueNames BasTypeNames, BasinStepNames, BasStateNames, AdvSinkStateNames, HmStateNames;
extern const TValueNames ReadyFlagNames, ComplexEventNames;  // by the number of the bit
extern const TValueNames BasinOffOn, BasinResetSet, BasinClosedOpen, StoppedStarted;
