#include "screenwright/questions.h"

#include <QFileInfo>

#include "base/folders.h"
#include "base/format.h"

bool OfferToSave(TAskKind kind, const QString& question, const std::function<bool()>& save) {
    const TAnswer answer = Ask(kind, question, anYes | anNo | anCancel);
    return answer == anYes ? save() : answer == anNo;
}

bool MayReplaceFileOfOthers(const QString& file) {
    return Ask(akWarning, Format(u"Файл %s изменён другой программой.\nЗаменить его?", file), anYes | anNo) == anYes;
}

// A save puts a new file in the place of the old one, so the system would not stop it.
bool MayReplaceIfProtected(const QString& file) {
    const QFileInfo info(FindFile(file));
    return !info.exists() || info.permissions() & (QFile::WriteOwner | QFile::WriteGroup | QFile::WriteOther) ||
           Ask(akWarning, Format(u"Файл %s защищён от записи.\nЗаменить его?", file), anYes | anNo) == anYes;
}

bool MayReplaceFile(const QString& file) {
    return Ask(akWarning, Format(u"Файл %s уже существует.\nЗаменить его?", file), anYes | anNo) == anYes;
}
