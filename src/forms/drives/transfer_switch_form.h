// The automatic transfer between two drives: the tunings of the pair, and its state beside that of both drives.
#pragma once

#include "blocks/drives/transfer_switch.h"
#include "forms/drives/unit_form.h"

class TABPProps final : public TULUProps {
    void Build() override;
    void BuildStatus() override;
    void AddMember(TRows& rows, TUlu* TABP::*member);
    void ShowMemberMenu(TUlu* TABP::*member, const QPoint& at);
};
