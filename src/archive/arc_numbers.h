// An hour's records name their fields by the numbers of that hour's own project. When a plant has been changed, the
// same number means another field, so whoever reads several hours gets all of them in the numbers of one project, found
// by the names (engine/same_blocks.h). Hours with the same layout share what it says.
#pragma once

#include <memory>
#include <mutex>

#include "archive/read_filter.h"
#include "engine/image.h"
#include "engine/project.h"

// What the numbers of an hour are in the project that is asked for.
class TArcMap {
public:
    using TField = std::pair<quint16, quint8>;  // GlobalId and number; 0, 0: there is none

    TField Now(quint16 id, quint8 field) const {
        if (isSame) [[likely]]
            return {id, field};
        if (id >= blocks.size()) return {};
        const TBlock& block = blocks[id];
        if (field < block.Fields.size() && block.Fields[field]) return {block.Id, block.Fields[field]};
        return {block.FormerId, block.FormerId ? field : quint8(0)};
    }
    bool IsSame() const { return isSame; }
    // Of the filter's fields those that the hour's project did not archive, or did not have.
    const std::vector<TField>& Unarchived() const { return unarchived; }

private:
    friend class TArcNumbers;
    struct TBlock {
        quint16 Id = 0, FormerId = 0;
        std::vector<quint8> Fields;  // by the hour's number; 0: gone
    };
    bool isSame = true;
    std::vector<TBlock> blocks;  // by the hour's GlobalId
    std::vector<TField> unarchived;
};

class TArcNumbers {
public:
    // A block or field that the project lacks. Its events get a number of their own, behind the project's.
    using TFormer = std::shared_ptr<TFB>;

    // Without a project the records keep their numbers. "asked": the fields of which Unarchived tells.
    explicit TArcNumbers(std::shared_ptr<TProject> project, const TArcReadFilter* asked = nullptr,
                         bool keepsFormer = false);

    // For any thread.
    std::shared_ptr<const TArcMap> MapOf(QByteArrayView initSection);
    std::vector<TFormer> TakeFormer() { return std::move(former); }  // when all is read

private:
    struct TKnown {
        TImageLayout Layout;
        std::shared_ptr<const TArcMap> Map;
    };
    void KnowPresent();
    std::shared_ptr<const TArcMap> Make(QByteArrayView initSection);
    void Match(TArcMap& map, const std::shared_ptr<TProject>& hour, QByteArrayView image);
    std::vector<TArcMap::TField> UnarchivedIn(const TProject& hour, const TArcMap& map) const;

    const std::shared_ptr<TProject> project;
    const TArcReadFilter* const asked;
    const bool keepsFormer;
    std::mutex lock;
    std::vector<TKnown> known;
    std::vector<TFormer> former;
};
