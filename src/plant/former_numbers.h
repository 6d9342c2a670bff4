// Frames, sets of trends and archives name a block by its number. So one that has none in the text keeps the number
// that it has in the image which a build replaces. That of a block that has gone waits in a list beside the image for
// the name to come back, and goes to nobody else. The list also tells which numbers stood in the text.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <set>

#include <QMap>

class TFB;
class TProject;

class TFormerNumbers {
public:
    explicit TFormerNumbers(const QString& imageName);  // without that file all keep the numbers that they got
    // Whether a block works the outputs that another one worked before; none where that does not tell.
    using TWorksAs = std::function<std::optional<bool>(const TFB& now, const TFB& before)>;
    // The numbers written in the text stay.
    void GiveTo(TProject& next, const std::set<int>& written, const TWorksAs& worksAs) const;
    void NoteGone(const TProject& next);  // before that replaces the image, or a full disk could cost the list

private:
    const QString listName;
    std::shared_ptr<TProject> former;
    QMap<QString, int> gone;       // by full name
    std::set<int> stoodInText;     // of the numbers in the image
    mutable std::set<int> inText;  // of those in the next one
};
