#include "frames/kernel/frame.h"

TFrame::TFrame() {
    Width = 640;
    Height = 480;
    ParentColor = ParentFont = ParentShowHint = false;
}

void TFrame::Paint(QPainter& p) {
    if (!BGPicture.IsEmpty()) p.drawPixmap(0, 0, BGPicture.Image);
}

using T = TFrame;

const TClassInfo T::Info = Published<T>("TForm_ProtoTechKadr", TWindowElem::Info,
                                        {
                                            Hide("ParentColor"),
                                            Hide("ParentFont"),
                                            Hide("ParentShowHint"),
                                            Hide("TabOrder"),
                                            Hide("TabStop"),
                                            P<&T::OuterWidth, &T::SetOuterWidth>("Width").Old(),
                                            P<&T::OuterHeight, &T::SetOuterHeight>("Height").Old(),
                                            P<&T::BorderIcons>("BorderIcons"),
                                            P<&T::BorderStyle>("BorderStyle"),
                                            P<&T::Caption>("Caption"),
                                            P<&T::Height>("ClientHeight").Always(),
                                            P<&T::Width>("ClientWidth").Always(),
                                            P<&T::FormStyle>("FormStyle"),
                                            P<&T::Position>("Position"),
                                            P<&T::WindowState>("WindowState"),
                                            P<&T::RefreshInterval>("RefreshInterval").Always(),
                                            P<&T::BGPicture>("BGPicture"),
                                            P<&T::AutoClose>("AutoClose"),
                                            P<&T::DesignScreenWidth>("DesignScreenWidth").Always().Last(),
                                            P<&T::DesignScreenHeight>("DesignScreenHeight").Always().Last(),
                                        });
