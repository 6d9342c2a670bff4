#include <algorithm>

#include "frames/kernel/registry.h"
#include "frames/kernel/types.h"

namespace {

// Engineers find a button by its place, so the system's own classes keep this order, whichever family or room makes
// them. Other classes, those of plug-ins, stand before them in the order of their registration.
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
    std::ranges::stable_sort(rows, {},
                             [](const TClassRow& row) { return order.indexOf(QLatin1StringView(row.Info->Name)); });
    return rows;
}
