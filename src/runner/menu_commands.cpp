#include "runner/menu_commands.h"

#include "frames/window/frame_window.h"
#include "frames/window/menu_codes.h"
#include "runner/archive_viewer/archive_viewer.h"
#include "runner/main_window.h"
#include "runner/paperwork/reports_manager.h"
#include "runner/paperwork/reports_register.h"
#include "runner/paperwork/reports_select.h"
#include "runner/project_chooser.h"
#include "runner/settings_dialog.h"
#include "runner/trend_sets/look_graph.h"

namespace {

struct TMenuCommand {
    int Code;  // ProcIndex in the menu file
    void (*Run)(TProto_RunTime& strip);
};

void SwitchProject(TProto_RunTime& strip) {
    if (ChooseProject(&strip)) strip.RestartSoon();
}

constexpr TMenuCommand menuCommands[] = {
    {muTrends, [](TProto_RunTime& strip) { LookGraphics(&strip); }},
    {muReportList, [](TProto_RunTime& strip) { ShowReportGroups(&strip); }},
    {muReportRegister, [](TProto_RunTime& strip) { ShowReportsRegister(&strip); }},
    {muPrintFrame, [](TProto_RunTime& strip) { PrintCurrentFrame(*strip.QvPrint, &strip); }},
    {muArchive, [](TProto_RunTime& strip) { ArrangeTechKadr(ShowArchiveViewer(), &strip); }},
    {muProject, SwitchProject},
    {muSettings, [](TProto_RunTime& strip) { ShowSettingsDialog(&strip); }},
    {muClose, [](TProto_RunTime& strip) { strip.close(); }},
};

}  // namespace

void RunMenuCommand(int code, TProto_RunTime& strip) {
    for (const TMenuCommand& command : menuCommands)
        if (command.Code == code) return command.Run(strip);
}

std::vector<int> ServedMenuCodes() {
    std::vector<int> codes;
    for (const TMenuCommand& command : menuCommands) codes.push_back(command.Code);
    return codes;
}
