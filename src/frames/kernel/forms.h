// The two written forms of a component tree. The text form is the frame file: Windows-1251, CR LF, a property a line,
// made to be read by engineers. The binary form lies in stored grid cells and in frames of old buttons.
#pragma once

#include "frames/kernel/value.h"

// A file that holds no such tree; the message tells the line or the byte.
class EForm : public EError {
    using EError::EError;
};

TNode ReadTextForm(QByteArrayView file);
QByteArray WriteTextForm(const TNode& root);  // throws for a name that could not be read back
bool IsFormIdentifier(QStringView name);      // Latin letters, digits and "_", and no digit first

TNode ReadBinaryForm(QByteArrayView file);
QByteArray WriteBinaryForm(const TNode& root);

bool IsBinaryForm(QByteArrayView file);
inline TNode ReadForm(QByteArrayView file) {
    return IsBinaryForm(file) ? ReadBinaryForm(file) : ReadTextForm(file);
}

// Counts the levels on the way down into a file: no frame comes near the limit, a deeper one is damage.
struct TNesting {
    explicit TNesting(int& level) : level(level) {
        if (++level > 200) throw EForm(QStringLiteral("слишком глубокая вложенность"));
    }
    ~TNesting() { --level; }
    TNesting(const TNesting&) = delete;

    int& level;
};
