// A project that was damaged on its way is refused or loaded in part; it never harms the program. Every scenario lends
// its plant, so each new type of block is tried too.
#include <gtest/gtest.h>

#include <QDirIterator>
#include <QRandomGenerator>

#include "base/scoped.h"
#include "blocks/register.h"
#include "engine/registry.h"
#include "plant/plant_text.h"
#include "support/paths.h"
#include "support/scene.h"

TEST(DamagedProjects, AreSurvived) {
    if (AllFBTypes().empty()) RegisterBlocks();
    TCollectedMessages messages;
    // Every plant has its own seed, so a run is the same on any machine and whatever other files there are. To hunt
    // with other damage: --gtest_random_seed=N.
    const auto seed = quint32(GTEST_FLAG_GET(random_seed));
    int images = 0;
    QDirIterator files(SourcePath(u"tests/blocks"_s), {u"*.scn"_s}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString name = files.next();
        QRandomGenerator random(seed * 0x10001 + qChecksum(files.fileName().toUtf8()));
        const QStringList lines = ReadLines(name);
        TProject project;
        LoadPlantText(project, lines.first(lines.indexOf(u"---"_s)), name);
        const QByteArray image = project.Save();
        ++images;
        for (int i = 0; i < 150; ++i) {
            QByteArray damaged = image;
            damaged[random.bounded(damaged.size())] = char(random.bounded(256));
            TProject loaded;
            loaded.NodeRole = i % 2 ? nrRunner : nrClient;
            try {
                loaded.Load(damaged);
                loaded.Start();
                for (int n = 1; loaded.Dev(n); ++n) loaded.Dev(n)->Serve();
            } catch (const EError&) {
            }
        }
    }
    EXPECT_GT(images, 10);
}
