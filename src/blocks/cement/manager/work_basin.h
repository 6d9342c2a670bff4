// A working basin holds no slurry: it is the place of one variant of a blend that the manager has calculated, until the
// operator executes or erases it. Its volume and its analysis are those that the blend would have.
#pragma once

#include <functional>

#include "base/scoped.h"
#include "blocks/cement/manager/basin.h"

// A basin of a variant, by its GlobalId: it may leave the project while the variant waits.
struct TVariantDose {
    quint16 Ident = 0;
    TBlendRecord Data;
};

class TWrkSilo final : public TFBType<TWrkSilo, TSilo> {
public:
    bool Variant = false;
    std::vector<TVariantDose> Volumes;  // of a portion only

    static TTypeDesc Describe();
    void Constructed() override { LayOutOrder = 5; }
    void Serve() override;
    void UpdateMenu() override;
    void UpdateStatus() override;

protected:
    QString TableCommands() const override { return u"К реализации;Стереть вариант;"_s; }
    void TableCommand(int item) override;

private:
    void Execute();
    void Erase();
    void DropVariant();
    void DropOtherVariants();
    void ArchiveVariant() const;
    void HandOutDoses() const;
};

// Gets the SQL statements that record an executed variant, with the manager's GlobalId. No program installs one: the
// works has no database for them.
using TArchiveStatementSink = std::function<void(const QString& statement, quint16 manager)>;
TArchiveStatementSink SetArchiveStatementSink(TArchiveStatementSink sink);  // returns the one before
using TArchiveStatementScope = TInstalled<SetArchiveStatementSink>;
