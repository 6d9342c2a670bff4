#pragma once

#include "blocks/drives/motor.h"
#include "forms/drives/unit_form.h"

// The motor: what it adds to the pages of every drive.
class TMotorProps : public TULUProps {
    void Build() override {
        TULUProps::Build();
        Configuration().Check<&TMotor::AutoBaseSt>(u"Автоматический перевод в базовое состояние"_s);
    }
};
