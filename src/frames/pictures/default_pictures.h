// The pictures that equipment shows while its frame brings none of its own. They are drawn by the program, sharp on
// every screen; elements and designer know the sets by name.
#pragma once

#include <QPixmap>
#include <QStringView>

struct TDefaultImageList {
    QStringView Name;
    QSize Size;
    int Count;
    QStringView EditorCaption;  // of the designer's verb for an element that shows this set

    QStringView PictureName(int i) const;
    QPixmap Picture(int i, qreal pixelRatio = 1) const;
};

const TDefaultImageList* FindDefaultImageList(QStringView name);  // null when there is no such set
