#include "forms/programs/st_help.h"

#include <QBoxLayout>
#include <QDialog>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>

#include "blocks/calc/data_procedure.h"
#include "engine/catalogue.h"
#include "grid/view/tab_list_grid.h"
#include "widgets/placement.h"

namespace {

constexpr QStringView declaredTypes[RefKindCount] = {
    u"<None>", u"PFB",     u"<BoolInp>", u"<BoolOut>", u"<FltInp>", u"<FltOut>", u"Boolean",  u"Byte",
    u"Word",   u"Integer", u"Long",      u"Float",     u"String",   u"<Calc>",   u"<FBCalc>", u"<Any>"};

// In the order of TStMode.
constexpr struct {
    QStringView Prefix, Name;
} passings[] = {{u"Var ", u"Ссылка"},
                {u"In ", u"Значение"},
                {u"Out ", u"Выход"},
                {u"InOut ", u"Вх-Вых"},
                {u"Reg ", u"Регистровое значение"}};

void RunHelpWindow(QDialog& window, QBoxLayout& all, bool closesByEnter) {
    auto* close = new QPushButton(u"Закрыть"_s);
    close->setAutoDefault(closesByEnter);
    close->setDefault(closesByEnter);
    QObject::connect(close, &QPushButton::clicked, &window, &QDialog::reject);
    all.addWidget(close, 0, Qt::AlignRight);
    CenterOnScreen(window);
    window.exec();
}

TTabListGrid* NewParameterGrid(const std::vector<TStParam>& params) {
    auto* grid = new TTabListGrid;
    const auto add = [&](const QString& ident, const QString& caption, int width, QString (*text)(const TStParam&)) {
        TColumnData& column = grid->AddColumn(cdtString, ident, caption, width);
        column.Options |= coDisableSort | coDisableFilter;
        column.OnGetCellData = [&params, text](int item) { return TCellData(text(params[size_t(item)])); };
    };
    add(u"Type"_s, u"Тип"_s, 150, [](const TStParam& p) { return QString::fromUtf16(RefKindNames[p.Kind]); });
    add(u"Kind"_s, u"Передача"_s, 150, [](const TStParam& p) { return passings[p.Mode].Name.toString(); });
    add(u"Name"_s, u"Имя"_s, 90, [](const TStParam& p) { return p.Name; });
    add(u"Comment"_s, u"Описание"_s, 295, [](const TStParam& p) { return p.Text; });
    grid->SetItemCount(int(params.size()));
    return grid;
}

QLabel* NewDescriptionText(const QString& text, bool bold) {
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    label->setWordWrap(true);
    label->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    label->setMargin(4);
    QFont font = label->font();
    font.setBold(bold);
    label->setFont(font);
    return label;
}

}  // namespace

QString STProcDeclaration(const TStRow& proc) {
    QStringList params;
    for (const TStParam& p : proc.Params)
        params << passings[p.Mode].Prefix.toString() + p.Name + u": "_s + declaredTypes[p.Kind].toString();
    const QString head = proc.Name + u'(' + params.join(u"; "_s) + u')';
    if (proc.Result == rkNone) return u"Procedure "_s + head + u';';
    return u"Function "_s + head + u": "_s + declaredTypes[proc.Result].toString() + u';';
}

void ShowSTProcDesc(QWidget* parent, const TStRow& proc) {
    QDialog window(parent);
    window.setWindowTitle(proc.Name + u" - "_s + proc.Help);
    window.resize(740, 360);
    auto* all = new QVBoxLayout(&window);
    all->addWidget(new QLabel(u"Описание:"_s));
    all->addWidget(NewDescriptionText(STProcDeclaration(proc), true));
    all->addWidget(new QLabel(u"Параметры:"_s));
    all->addWidget(NewParameterGrid(proc.Params), 1);
    if (const QString modules = FormatFBPlatforms(proc.Module); !modules.isEmpty()) {
        all->addWidget(new QLabel(u"Модули:"_s));
        all->addWidget(NewDescriptionText(modules, false));
    }
    RunHelpWindow(window, *all, true);
}

void ShowSTHelp(QWidget* parent, TProject& project) {
    QDialog window(parent);
    window.setWindowTitle(u"Справка по ST-процедурам"_s);
    window.resize(740, 440);
    auto* list = new QTreeWidget;
    list->setColumnCount(2);
    list->setHeaderHidden(true);
    list->setRootIsDecorated(false);
    std::vector<TStRow> procs;  // copies: the project's own procedures may change under the open window
    for (const TProjectDataLock locked(project); const TStHelpLine& line : GetSTProcList()) {
        if (line.Name.isEmpty()) continue;
        auto* item = new QTreeWidgetItem(list, {line.Name, line.Row->Help});
        item->setData(0, Qt::UserRole, int(procs.size()));
        procs.push_back(*line.Row);
        for (int column : {0, 1})
            item->setToolTip(column, u"<nobr>"_s + STProcDeclaration(*line.Row).toHtmlEscaped() + u"</nobr>"_s);
    }
    list->sortItems(0, Qt::AscendingOrder);
    list->resizeColumnToContents(0);
    list->setCurrentItem(list->topLevelItem(0));
    QObject::connect(list, &QTreeWidget::itemActivated, &window, [&](const QTreeWidgetItem* item) {
        ShowSTProcDesc(&window, procs[item->data(0, Qt::UserRole).toUInt()]);
    });
    auto* all = new QVBoxLayout(&window);
    all->addWidget(list, 1);
    RunHelpWindow(window, *all, false);
}
