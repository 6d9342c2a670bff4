// What a running program shows, as the screen reader inside it (tests/packages/screen_reader.cpp) tells it to a test.
#pragma once

#include <QDataStream>
#include <QPoint>
#include <QString>

// One thing that can be read or clicked: a widget, a line of a menu or a list, a tab, a curve, an element of a frame.
struct TSight {
    QString Window;  // its title
    QString Name, Text;
    quint64 WindowId = 0;
    QPoint Middle = {};  // in the window
    bool IsEnabled = true;
};

struct TScreen {
    QList<TSight> Sights;
    quint64 KeyboardWindow = 0, PointerWindow = 0;  // an open menu has the keyboard
    int Clicks = 0;                                 // whole ones, since the start
};

inline QDataStream& operator<<(QDataStream& out, const TSight& s) {
    return out << s.Window << s.Name << s.Text << s.WindowId << s.Middle << s.IsEnabled;
}
inline QDataStream& operator>>(QDataStream& in, TSight& s) {
    return in >> s.Window >> s.Name >> s.Text >> s.WindowId >> s.Middle >> s.IsEnabled;
}
inline QDataStream& operator<<(QDataStream& out, const TScreen& s) {
    return out << s.Sights << s.KeyboardWindow << s.PointerWindow << s.Clicks;
}
inline QDataStream& operator>>(QDataStream& in, TScreen& s) {
    return in >> s.Sights >> s.KeyboardWindow >> s.PointerWindow >> s.Clicks;
}
