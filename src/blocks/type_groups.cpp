// Which types a reference takes when it asks for a group, beside those whose class names the group. Some members are
// types that only old projects hold.
#include "blocks/cement/manager/basin.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterTypeGroups() {
    const auto add = [](TTypeGroup group, std::initializer_list<TFBKey> members) {
        for (const TFBKey member : members) AddFBTypeOrGroupToGroup(member.Kind, member.Type, group);
    };
    const auto all = [](TTypeGroup group) { return TFBKey{fkTypeGroup, group}; };  // its members so far
    const auto any = [](TFBKind kind) { return TFBKey{kind, 0}; };

    constexpr TFBKey oldPoint{fkAnalog, 1}, analogInput{fkAnalog, 6}, integrator{fkAnalog, 7}, composite{fkAnalog, 9},
        analogCalc{fkCalc, 2}, floatInput{fkOperator, 4};
    add(grAnalogValues, {oldPoint, analogCalc, analogInput, integrator, composite});
    add(grAnalogPoints, {oldPoint, analogInput, composite});
    add(grAnalogSources, {oldPoint, analogCalc, floatInput, analogInput, integrator, composite});

    // Every drive says by itself that it is one.
    constexpr TFBKey sequenced{fkUlu, 13}, calculated{fkUlu, 16}, pulses{fkPoint, 3};
    add(grControlUnits, {calculated});
    add(grUnitsAndGroups, {calculated, kyGroupMode});
    add(grUnitsAndPulses, {calculated, pulses});

    constexpr TFBKey sequenceAggregate{fkAggregate, 2}, tableAggregate{fkAggregate, 256}, levelLink{fkLink, 1};
    add(grControllersAndAggregates, {any(fkController), any(fkAggregate)});
    add(grSequenceManagers, {kySequenceManager, sequenceAggregate, sequenced});
    add(grTableAggregates, {tableAggregate});
    add(grLinksAndPorts, {levelLink, any(fkPort)});

    add(grBasins, {kyHorSilo, kyVertSilo, kyAgitatorSilo, kyVirtualSilo, kyWorkSilo});

    constexpr TFBKey opcReader{fkVector, 14}, opcGroup{fkVector, 15}, opcRefGroup{fkVector, 19}, writer{fkVector, 16},
        reader{fkVector, 17}, refWriter{fkVector, 18}, refReader{fkVector, 22}, commutator{fkVector, 20},
        dataCalc{fkVector, 23}, instance{fkVector, 29};
    add(grDataLinks, {reader, refReader, writer, refWriter});
    add(grOpcGroups, {opcReader, opcGroup, opcRefGroup});
    add(grCalculators, {any(fkCalc), dataCalc, kyDataProcedure, kyCalcTemplate, instance, kyDeclarator});
    add(grLinkedContainers, {commutator, dataCalc, kyDataProcedure, kyCalcTemplate, instance, kyDeclarator, refReader,
                             refWriter, opcRefGroup});

    const TFBKey linked = all(grLinkedContainers);
    add(grModules, {any(fkModule), linked});
    add(grBoolInputs, {kyBoolInputs, linked});
    add(grBoolOutputs, {kyBoolOutputs, linked});
    add(grCodeInputs, {kyCodeInputs, linked});
    add(grCodeOutputs, {kyCodeOutputs, linked});
    add(grRealInputs, {kyRealInputs, linked});
    add(grRealOutputs, {kyRealOutputs, linked});
}
