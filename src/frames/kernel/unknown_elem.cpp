#include "frames/kernel/unknown_elem.h"

#include <algorithm>

TUnknownElem& TUnknownElem::StandIn(TComponent& parent, const TNode& node) {
    auto& made = ::Add<TUnknownElem>(parent);
    made.Name = node.Name;
    made.original = {node.Class, node.Name, node.Props, {}, node.Place, node.Form};
    const auto pixels = [&](QStringView prop, qint32 otherwise) {
        const TValue* v = node.Find(prop);
        return v && v->If<qint64>() ? qint32(std::clamp<qint64>(v->Int(), -100'000, 100'000)) : otherwise;
    };
    made.readBounds = {pixels(u"Left", 0), pixels(u"Top", 0), pixels(u"Width", 110), pixels(u"Height", 26)};
    made.SetBounds(made.readBounds);
    for (const TNode& kid : node.Kids) StandIn(made, kid);
    return made;
}

TNode TUnknownElem::Stored() const {
    TNode node = original;
    node.Name = Name;
    const auto follow = [&](QStringView prop, qint32 was, qint32 is) {
        for (TNodeProp& p : node.Props)
            if (is != was && SameText(p.Name, prop)) p.Value = is;
    };
    follow(u"Left", readBounds.left(), Left);
    follow(u"Top", readBounds.top(), Top);
    follow(u"Width", readBounds.width(), Width);
    follow(u"Height", readBounds.height(), Height);
    return node;
}

void TUnknownElem::Paint(QPainter& p) {
    DrawDesignFrame(p, ClientRect());
    p.setPen(clMaroon.Q());
    p.drawText(ClientRect().adjusted(2, 1, -2, -1), Qt::AlignCenter | Qt::TextWrapAnywhere, original.Class);
}

void TUnknownElem::CheckDesign(QStringList& problems) {
    if (!As<TUnknownElem>(Parent())) problems << Format(u"Класс %s не найден", original.Class);
}

const TClassInfo TUnknownElem::Info = Published<TUnknownElem>(
    "TUnknownElem", TGraphicElem::Info,
    {Hide("Tag"), Hide("Cursor"), Hide("Hint"), Hide("Align"), Hide("Anchors"), Hide("Color"), Hide("Constraints"),
     Hide("Enabled"), Hide("Font"), Hide("ParentColor"), Hide("ParentFont"), Hide("ParentShowHint"), Hide("PopupMenu"),
     Hide("ShowHint"), Hide("Visible")});
