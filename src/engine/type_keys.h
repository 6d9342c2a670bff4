// What files call the types of function blocks: kinds, keys and groups. Every number here stands in projects.
#pragma once

#include <compare>

#include <QtGlobal>

// The key of a type: blocks are created by it, never by name.
struct TFBKey {
    quint16 Kind = 0, Type = 0, Version = 0;
    auto operator<=>(const TFBKey&) const = default;
};

enum TFBKind : quint16 {
    fkUlu = 1,    // local control units: drives and regulators
    fkPoint = 2,  // discrete signals
    fkAnalog = 3,
    fkCalc = 5,
    fkAggregate = 6,
    fkController = 7,
    fkSequence = 8,
    fkModule = 9,       // input and output modules
    fkDispatcher = 10,  // polls modules
    fkMonitor = 11,
    fkLink = 12,  // between the upper and the lower level
    fkPort = 13,
    fkService = 14,  // whatever belongs to no other kind
    fkFlowMeter = 15,
    fkOperator = 16,  // inputs, buttons and menus of frames
    fkCement = 17,    // basins, silos, mills and what they hold
    fkVector = 18,    // data containers and extenders
    fkArchitecture = 19,
    fkTypeGroup = 20,  // no block has it: a reference that asks for it names a TTypeGroup in the place of a type
    fkParamVector = 21,
    fkBus = 22,
};

// The keys that somebody other than the type itself has to name. Any other key stands in its type's Describe.
constexpr TFBKey kyRegulatingValve{fkUlu, 17};
constexpr TFBKey kyGroupMode{fkCalc, 6};
constexpr TFBKey kySequenceStep{fkSequence, 1}, kySequenceManager{fkSequence, 2};
constexpr TFBKey kyBoolInputs{fkModule, 1}, kyBoolOutputs{fkModule, 2};
constexpr TFBKey kyCodeInputs{fkModule, 3}, kyCodeOutputs{fkModule, 4};
constexpr TFBKey kyRealInputs{fkModule, 5}, kyRealOutputs{fkModule, 6};
constexpr TFBKey kyControlTimer{fkService, 21};
constexpr TFBKey kyDynamicMenu{fkOperator, 3};
constexpr TFBKey kyDataProcedure{fkVector, 27}, kyCalcTemplate{fkVector, 28}, kyCalcInstance{fkVector, 29};
constexpr TFBKey kyDeclarator{fkVector, 30};
constexpr TFBKey kyValveLimits{fkParamVector, 5};

// A reference may ask for "any drive" instead of one type. A type joins by
// `Groups` in its class, as all drives do, or by blocks/type_groups.cpp.
enum TTypeGroup : quint16 {
    grAnalogValues = 1,
    grControlUnits = 2,
    grControllersAndAggregates = 3,
    grAnalogPoints = 4,
    grSequenceManagers = 5,
    grAnalogSources = 7,  // analog values and what an operator enters
    grDataLinks = 8,
    grOpcGroups = 9,
    grLinksAndPorts = 10,
    grTableAggregates = 11,
    // Modules of one type, and the containers that may stand for their channels.
    grModules = 12,
    grBoolInputs = 13,
    grBoolOutputs = 14,
    grCodeInputs = 15,
    grCodeOutputs = 16,
    grRealInputs = 21,
    grRealOutputs = 22,
    grUnitsAndGroups = 17,
    grUnitsAndPulses = 18,
    grLinkedContainers = 19,  // their fields may be other names of other blocks' fields
    grCalculators = 20,
};
