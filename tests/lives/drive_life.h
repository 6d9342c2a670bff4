// The life of a drive: who orders it about, and what it shows. Its machine is the heir's.
#pragma once

#include "blocks/drives/control_unit.h"
#include "lives/starter.h"
#include "lives/wired_life.h"

class TDriveLife : public TWiredLife {
protected:
    using TWiredLife::TWiredLife;

    // Adds the drive to the plant's text, and what people, programs and interlocks do to it.
    void Drive(const QString& type, const QStringList& settings);
    QStringList Outputs(quint8 outTyp) const;  // their settings
    void Served() override;
    void Machine() final;
    void StopAgain() override { Command(ucStop); }
    virtual void Turn() = 0;  // the machine's 1/100 s
    void CanTrip(TStarter& starter);
    TShown Shown() const { return Unit->GS ? shOnItsWay : Unit->SSF ? shRunning : shStanding; }
    bool Interlocked() const { return ServerRuns() && Wire(wrStop); }
    bool OutOfOrder() const { return ServerRuns() && Unit->Mode == umNotReady; }
    TSight See(bool driven, bool runs) const;

    bool StaysForRepair = false;  // a motor is stopped when it is out of order; a gate takes no orders and stays
    TUlu* Unit = nullptr;         // while the server runs

private:
    void Command(TUluCommand command);
    void Program(bool on);

    quint32* tripped = nullptr;
    bool Stays() const { return StaysForRepair && (inRepair || Now() < faulty); }

    bool inRepair = false;
    std::optional<bool> brokenOff;  // where the present alarm has found it on its way to
    quint32 interlocked = 0, faulty = 0;
};
