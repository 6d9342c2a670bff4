#include <algorithm>

#include "frames/kernel/registry.h"
#include "frames/kernel/types.h"

namespace {

// Engineers find a button by its place, so these classes keep this order, whichever family or room makes them. Our own
// that the list lacks stand behind them, and all others, those of plug-ins, before them, both in the order of their
// registration.
const char* const usualButtonOrder =
    "TTimer, TQvPrint, TEMFPictureList, TImageList, TQvImageList, TLabel, TPanel, TShape, TQvDrawFrameButton, "
    "TFormButton, TFormButtonAccess, TQvDateTimeLabel, TDataLabel, TDataDPoint, TDataBarGraph, TDataBrokenLine, "
    "TDataPIDVLV, TDataPKN1, TDataStatMotor, TDataCommander, TDataBtn, TDataInpFP, TDataInpInt, TDataMenuSt, "
    "TDataInpStr, TDataStrMenu, TQvDataInp, TDataAnimate, TSoundGen, TDataPKN, TDataSmartLabel, TDataAnalogField, "
    "TDataStringField, TQUEButton, TTCPShadowData, TDataValve, TDataServo, TDataMotor, TVOLQCommonDataGrid, "
    "TVOLQGridInfos, TDataSFCStep, TDataAEDriver, TDataBeltFeeder, TDataAirMeter, TMetaImage, TDataPool2, TRTTrend, "
    "THistTrend, TDataPID, TDataIntegr, TDataIServo, TDataRingButton, TDataSwitchButton, TDataAlarmViewer, "
    "TDataMenuDin, TDataFormLabel, TDetailInfoBtn, TDataButton, TInputEdit, TDataComboBox, TDataLabel2, "
    "TCommonDataMenu, TDataCheckBox, TDataInputButton, TVOLQDiscreteSwitch, TMessageInformer, TDataEdit, "
    "TData_Valve, TData_Motor, TVOLQDVImage, TVOLQBoolImg, TVolqSlider, TDataSignalForms";

}  // namespace

TClasses Palette() {
    static const QStringList order = SplitNames(usualButtonOrder);
    TClasses rows = RegisteredClasses();
    std::erase_if(rows, [](const TClassRow& row) { return row.Page.isEmpty(); });
    const TClasses own = ElementClasses();
    std::ranges::stable_sort(rows, {}, [&own](const TClassRow& row) {
        const qsizetype place = order.indexOf(QLatin1StringView(row.Info->Name));
        return place < 0 && std::ranges::count(own, row.Info, &TClassRow::Info) ? order.size() : place;
    });
    return rows;
}
