#include "reports/template/report_template.h"

#include <algorithm>

#include <QRegularExpression>
#include <QXmlStreamReader>

#include "base/format.h"
#include "base/pattern.h"
#include "base/scoped.h"

namespace {

constexpr int deepestElement = 16;
constexpr double usualFontSize = 10, smallestFontSize = 4, largestFontSize = 72;
constexpr double usualMargin = 15, widestMargin = 100;  // mm

constexpr struct {
    QStringView Element;
    double Scale;
    TReportRowKind Kind;
} paragraphKinds[] = {
    {u"p", 1, rrParagraph}, {u"h1", 1.6, rrHeading}, {u"h2", 1.3, rrHeading}, {u"h3", 1.1, rrHeading}};

QString OneBlank(QStringView text) {
    static const QRegularExpression blanks(u"[ \\t\\r\\n]+"_s);
    return text.toString().replace(blanks, u" "_s);
}

// Blanks at the ends of a line only lay the template's own text out. Those in a literal field stay.
void TrimLineEnds(std::vector<TTemplateRun>& runs) {
    const auto isBreak = [&](size_t i) { return i >= runs.size() || runs[i].Fixed.Text == u"\n"; };
    for (size_t i = 0; i < runs.size(); ++i) {
        QString& text = runs[i].Fixed.Text;
        if (text.startsWith(u' ') && (i == 0 || isBreak(i - 1))) text.remove(0, 1);
        if (text.endsWith(u' ') && isBreak(i + 1)) text.chop(1);
    }
    std::erase_if(runs, [](const TTemplateRun& run) { return !run.Field && run.Fixed.Text.isEmpty(); });
}

// Its functions begin on an element's start and end on its end. What they throw gets the line at which they stand.
class TTemplateReader {
public:
    explicit TTemplateReader(const QByteArray& bytes) : xml(bytes) {}

    TReportTemplate Read() {
        try {
            if (!NextChild() || !Is(u"report")) throw EError(u"шаблон начинается с элемента <report>"_s);
            ReadReport();
            while (!xml.atEnd()) Next();
        } catch (const EError& e) {
            throw EReportTemplate(line, e.Message);
        }
        return std::move(result);
    }

private:
    // Where the elements stand.
    struct TPlace {
        double Size;                // of the font
        int Columns = 0;            // of the table around, if there is one
        bool IsHead = false;        // of that table
        bool IsPageMargin = false;  // the header or the footer
    };

    QXmlStreamReader::TokenType Next() {
        line = int(xml.lineNumber());
        const QXmlStreamReader::TokenType token = xml.readNext();
        if (token != QXmlStreamReader::Characters) line = int(xml.lineNumber());
        if (xml.hasError()) throw EError(xml.errorString());
        if (token == QXmlStreamReader::DTD) throw EError(u"DTD в шаблоне не допускается"_s);
        return token;
    }

    bool NextChild() {
        while (Next() != QXmlStreamReader::StartElement) {
            if (xml.isEndElement() || xml.isEndDocument()) return false;
            if (xml.isCharacters() && !xml.isWhitespace()) throw EError(u"текст стоит вне абзаца или ячейки"_s);
        }
        return true;
    }

    bool Is(QStringView element) const { return xml.qualifiedName() == element; }
    EError Misplaced() const { return EError(Format(u"элемент <%s> здесь не допускается", xml.qualifiedName())); }

    void Allow(std::initializer_list<QStringView> names) const {
        if (depth > deepestElement) throw EError(u"слишком много вложенных элементов"_s);
        for (const QXmlStreamAttribute& attribute : xml.attributes())
            if (std::ranges::find(names, attribute.qualifiedName()) == names.end())
                throw EError(
                    Format(u"у элемента <%s> нет атрибута %s", xml.qualifiedName(), attribute.qualifiedName()));
    }

    void ReadEmpty() {
        Allow({});
        if (NextChild()) throw Misplaced();
    }

    QString Attribute(QStringView name, const QString& otherwise = {}) const {
        const QString text = xml.attributes().value(name.toString()).toString().trimmed();
        return text.isEmpty() ? otherwise : text;
    }

    EError BadAttribute(QStringView name) const {
        return EError(Format(u"недопустимое значение атрибута %s: \"%s\"", name, Attribute(name)));
    }

    int Choice(QStringView name, const QStringList& words) const {  // the first one when the attribute is missing
        const int index = int(words.indexOf(Attribute(name, words.front())));
        if (index < 0) throw BadAttribute(name);
        return index;
    }

    std::vector<double> Numbers(QStringView name, double least, double most) const {
        std::vector<double> numbers;
        for (const QString& word : Attribute(name).split(u' ', Qt::SkipEmptyParts)) {
            const std::optional<double> number = ParseFloat(word);
            if (!number || !(*number >= least && *number <= most)) throw BadAttribute(name);
            numbers.push_back(*number);
        }
        return numbers;
    }

    std::optional<double> Number(QStringView name, double least, double most) const {
        const std::vector<double> numbers = Numbers(name, least, most);
        if (numbers.size() > 1) throw BadAttribute(name);
        return numbers.empty() ? std::nullopt : std::optional(numbers.front());
    }

    double FontSize(double otherwise) const {
        return Number(u"size", smallestFontSize, largestFontSize).value_or(std::min(otherwise, largestFontSize));
    }

    QPageLayout PageLayout() const {
        const QStringList words = Attribute(u"page", u"A4"_s).split(u' ', Qt::SkipEmptyParts);
        int paper = 0;
        while (paper <= QPageSize::LastPageSize && !SameText(QPageSize::key(QPageSize::PageSizeId(paper)), words[0]))
            ++paper;
        const bool isTurned = words.value(1) == u"landscape";
        const bool isUpright = words.value(1, u"portrait"_s) == u"portrait";
        if (paper > QPageSize::LastPageSize || paper == QPageSize::Custom || words.size() > 2 || isTurned == isUpright)
            throw BadAttribute(u"page");

        std::vector<double> mm = Numbers(u"margin", 0, widestMargin);
        if (mm.size() <= 1) mm.resize(4, mm.empty() ? usualMargin : mm.front());
        if (mm.size() != 4) throw BadAttribute(u"margin");
        return {QPageSize(QPageSize::PageSizeId(paper)), isTurned ? QPageLayout::Landscape : QPageLayout::Portrait,
                QMarginsF(mm[0], mm[1], mm[2], mm[3]), QPageLayout::Millimeter};
    }

    void ReadReport() {
        Allow({u"version", u"title", u"page", u"margin", u"font", u"size"});
        Choice(u"version", {u"1"_s});
        result.Title = Attribute(u"title");
        result.Font = Attribute(u"font", u"Arial"_s);
        result.Page = PageLayout();
        const double size = FontSize(usualFontSize);
        while (NextChild()) {
            if (Is(u"query")) {
                ReadQuery();
                continue;
            }
            if (!Is(u"header") && !Is(u"body") && !Is(u"footer")) throw Misplaced();
            TTemplateNodes& part = Is(u"header") ? result.Header : Is(u"body") ? result.Body : result.Footer;
            Allow({u"size", u"align"});
            ReadPart(part, {.Size = FontSize(size), .IsPageMargin = !Is(u"body")});
        }
    }

    void ReadQuery() {
        Allow({u"name", u"db"});
        const QString name = Attribute(u"name");
        if (name.isEmpty() || result.FindQuery(name)) throw BadAttribute(u"name");
        const auto database = TReportDatabase(Choice(u"db", {u"tech"_s, u"system"_s}));
        const QString text = xml.readElementText();
        if (xml.hasError()) throw EError(xml.errorString());
        result.Queries.push_back({name, database, ReadQueryText(text), line});
    }

    // Text that stands directly in a part of the page makes a paragraph.
    void ReadPart(TTemplateNodes& nodes, const TPlace& place) {
        const TTemplateCell empty{{.Alignment = Alignment()}};
        TTemplateCell loose = empty;
        const auto endParagraph = [&] {
            TrimLineEnds(loose.Runs);
            if (!loose.Runs.empty()) nodes.push_back({.FixedRow = {rrParagraph, place.Size}, .Cells = {loose}});
            loose = empty;
        };
        while (Next() != QXmlStreamReader::EndElement) {
            if (ReadInline(loose.Runs, rsPlain, place)) continue;
            endParagraph();
            nodes.push_back(ReadNode(place));
        }
        endParagraph();
    }

    TTemplateNodes ReadChildren(const TPlace& place) {
        const TScoped deeper(depth, depth + 1);
        TTemplateNodes nodes;
        while (NextChild()) nodes.push_back(ReadNode(place));
        return nodes;
    }

    TTemplateNode ReadNode(const TPlace& place) {
        if (Is(u"rows") && !place.IsHead) return ReadWalk(place);
        if (place.Columns > 0) {
            if (!Is(u"tr")) throw Misplaced();
            return ReadTableRow(place);
        }
        if (Is(u"table")) return ReadTable(place);
        if (Is(u"pagebreak") && !place.IsPageMargin) {
            ReadEmpty();
            return {.FixedRow = {rrPageBreak, place.Size}};
        }
        for (const auto& kind : paragraphKinds)
            if (Is(kind.Element)) {
                Allow({u"align", u"size"});
                TTemplateNode node{.FixedRow = {kind.Kind, FontSize(place.Size * kind.Scale)}};
                node.Cells.push_back(ReadCell(kind.Kind == rrHeading ? rsBold : rsPlain, place));
                return node;
            }
        throw Misplaced();
    }

    TTemplateNode ReadWalk(const TPlace& place) {
        Allow({u"data"});
        TTemplateNode node{.Kind = TTemplateNode::Walk, .Line = line, .Query = Attribute(u"data")};
        if (!node.Query.isEmpty() && !result.FindQuery(node.Query))
            throw EError(Format(u"выше нет запроса с именем %s", node.Query));
        // The owner has one cursor, and a walk inside a walk would set it back for ever.
        if (node.Query.isEmpty() && inOwnersRows) throw Misplaced();
        const TScoped inside(inOwnersRows, inOwnersRows || node.Query.isEmpty());
        node.Children = ReadChildren(place);
        return node;
    }

    TTemplateNode ReadTable(TPlace place) {
        Allow({u"widths", u"border", u"size"});
        TTemplateNode node{.Kind = TTemplateNode::Table};
        std::vector<double>& widths = node.FixedTable.Widths;
        widths = Numbers(u"widths", 0.01, 10'000);
        if (widths.empty()) throw EError(u"у таблицы нет атрибута widths"_s);
        node.FixedTable.IsRuled = Choice(u"border", {u"1"_s, u"0"_s}) == 0;
        place.Size = FontSize(place.Size);
        place.Columns = int(widths.size());
        while (NextChild())
            if (Is(u"thead") && node.Children.empty()) {
                Allow({});
                const TScoped inHead(place.IsHead, true);
                node.Children = ReadChildren(place);
            } else {
                node.Children.push_back(ReadNode(place));
            }
        return node;
    }

    TTemplateNode ReadTableRow(const TPlace& place) {
        Allow({u"size"});
        TTemplateNode node{.FixedRow = {place.IsHead ? rrHead : rrBody, FontSize(place.Size)}};
        int taken = 0;
        while (NextChild()) {
            if (!Is(u"td")) throw Misplaced();
            Allow({u"align", u"span", u"number", u"moment"});
            node.Cells.push_back(ReadCell(place.IsHead ? rsBold : rsPlain, place));
            taken += node.Cells.back().Fixed.Span;
            if (taken > place.Columns) throw EError(u"в строке больше ячеек, чем столбцов в widths"_s);
        }
        node.Cells.resize(node.Cells.size() + size_t(place.Columns - taken));
        return node;
    }

    Qt::AlignmentFlag Alignment() const {
        constexpr Qt::AlignmentFlag sides[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};
        return sides[Choice(u"align", {u"left"_s, u"center"_s, u"right"_s})];
    }

    TTemplateCell ReadCell(int style, const TPlace& place) {
        constexpr double any = std::numeric_limits<double>::max();
        TTemplateCell cell{{.Alignment = Alignment(), .Span = int(Number(u"span", 1, 1000).value_or(1))}};
        cell.Fixed.IsMoment = !Attribute(u"moment").isEmpty();
        cell.Fixed.Number = Number(cell.Fixed.IsMoment ? u"moment" : u"number", -any, any);
        ReadRuns(cell.Runs, style, place);
        TrimLineEnds(cell.Runs);
        return cell;
    }

    void ReadRuns(std::vector<TTemplateRun>& runs, int style, const TPlace& place) {
        const TScoped deeper(depth, depth + 1);
        while (Next() != QXmlStreamReader::EndElement)
            if (!ReadInline(runs, style, place)) throw Misplaced();
    }

    // False for an element that is no part of a line of text.
    bool ReadInline(std::vector<TTemplateRun>& runs, int style, const TPlace& place) {
        if (xml.isCharacters()) SplitText(xml.text(), runs, style, place);
        if (!xml.isStartElement()) return true;
        if (Is(u"br")) {
            ReadEmpty();
            runs.push_back({{u"\n"_s, style}});
            return true;
        }
        const int added = Is(u"b") ? rsBold : Is(u"i") ? rsItalic : Is(u"u") ? rsUnderline : rsPlain;
        if (added == rsPlain) return false;
        Allow({});
        ReadRuns(runs, style | added, place);
        return true;
    }

    void SplitText(QStringView text, std::vector<TTemplateRun>& runs, int style, const TPlace& place) {
        while (!text.isEmpty()) {
            const QStringView before = text;
            const qsizetype bracket = text.indexOf(u'[');
            if (bracket != 0) {
                const QStringView fixed = bracket < 0 ? text : text.left(bracket);
                runs.push_back({{OneBlank(fixed), style}});
                text = text.mid(fixed.size());
            } else if (text.startsWith(u"[[")) {
                runs.push_back({{u"["_s, style}});
                text = text.mid(2);
            } else {
                text = text.mid(1);
                runs.push_back(FieldRun(TakeReportField(text), style, place));
            }
            line += int(before.chopped(text.size()).count(u'\n'));
        }
    }

    TTemplateRun FieldRun(TReportField field, int style, const TPlace& place) const {
        if (place.IsPageMargin && field.Expression.Kind == TReportExpression::Named) {
            if (SameText(field.Expression.Name, u"Page")) return {{PageNumberRoom.toString(), style | rsPageNumber}};
            if (SameText(field.Expression.Name, u"TotalPages"))
                return {{PageNumberRoom.toString(), style | rsPageCount}};
        }
        return {{{}, style}, std::move(field), line};
    }

    QXmlStreamReader xml;
    TReportTemplate result;
    int line = 1, depth = 0;
    bool inOwnersRows = false;
};

}  // namespace

EReportTemplate::EReportTemplate(int line, const QString& reason)
    : EError(Format(u"строка %d шаблона: %s", line, reason)), Line(line) {}

const TTemplateQuery* TReportTemplate::FindQuery(QStringView name) const {
    const auto found = std::ranges::find_if(Queries, [&](const TTemplateQuery& q) { return SameText(q.Name, name); });
    return found == Queries.end() ? nullptr : &*found;
}

void RefuseBinaryTemplate(const QByteArray& bytes) {
    if (bytes.contains('\0'))
        throw EError(
            u"шаблон записан в двоичном формате прежнего генератора отчетов и не может быть прочитан; "
            u"его нужно написать заново в виде текста XML"_s);
}

TReportTemplate ReadReportTemplate(const QByteArray& bytes) {
    RefuseBinaryTemplate(bytes);
    return TTemplateReader(bytes).Read();
}
