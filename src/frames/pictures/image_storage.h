// The pictures of the folder Lib, by file name. Elements that show the same file share one picture, for as long as one
// of those elements exists.
#pragma once

#include <map>

#include "frames/pictures/metafile.h"

class TImgStorage {
public:
    using TPicture = std::shared_ptr<const TMetaFileEx>;
    TPicture GetImage(const QString& name);  // null when the file is missing or no picture

private:
    std::map<QString, std::weak_ptr<const TMetaFileEx>> loaded;
};

extern TImgStorage ImageStorage;
