// Tells the repeats of a held key from presses of its own. X11 sends a repeat as a release and a press with one time
// stamp, and Qt does not always recognise the pair.
#pragma once

#include <QKeyEvent>

class TKeyRepeats {
public:
    void Released(const QKeyEvent& e) { key = e.key(), at = e.timestamp(); }
    bool IsRepeat(const QKeyEvent& press) const {
        return press.isAutoRepeat() || (at != 0 && press.timestamp() == at && press.key() == key);
    }

private:
    int key = 0;
    quint64 at = 0;  // 0 in events that the program made itself
};
