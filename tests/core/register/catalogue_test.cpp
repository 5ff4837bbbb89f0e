// What each line of a register file means depends on the lines before it; the cases show register and outcome.
#include "core/register/cataloguereader.h"
#include "qvcommon/text/codepage.h"
#include "registerfixture.h"

#include <algorithm>

namespace {

// What a read leaves behind. Both parts are returned together, so a test can look at the catalogue
// and the error of the same run.
struct Loaded
{
    qv::Catalogue catalogue;
    CQvError error;
};

// Runs the whole way from text to finished catalogue: lines as Job, then systemText, if there is
// any, as System into the same catalogue. Both get the heading of the section of tables here, so
// the cases hold just the lines below it.
Loaded Read(std::string text, LoudHost& host, std::string systemText = {})
{
    using Origin = qv::CatalogueReader::Origin;
    Loaded loaded;
    qv::CatalogueReader reader(loaded.catalogue, host);
    loaded.error = reader.Read(qv::RegisterFile("[TABLICE]\n" + std::move(text)), Origin::Job);
    // After a failed job text the system text is skipped, so the first error is the one returned.
    if (!loaded.error.IsError() && !systemText.empty())
        loaded.error = reader.Read(qv::RegisterFile("[TABLICE]\n" + std::move(systemText)), Origin::System);
    // Relations name codes and tables, so they wait until both texts are read. Completing comes
    // last, as it works on the result.
    reader.ResolveRelations();
    qv::CompleteCatalogue(loaded.catalogue);
    return loaded;
}

// "Table(field,field:CODE{field=value value}...)" for every table.
std::string Describe(const qv::Catalogue& catalogue)
{
    // Values follow their field, each behind an equals sign: a field x with the values 5 and 6
    // gives x=5=6.
    const auto describe = [](const std::vector<FIELDDEFSTC>& fields) {
        std::string text;
        for (const FIELDDEFSTC& field : fields) {
            text += (text.empty() ? "" : ",") + field.name;
            for (const FIELDVALUESTC& value : field.values)
                text += "=" + value.value;
        }
        return text;
    };
    std::string text;
    // Keeps the order of the catalogue, so a comparison checks the order of tables, codes and
    // fields as well as their content.
    for (const auto& table : catalogue.tables) {
        text += table->name + "(" + describe(table->fields) + ":";
        for (const CODESTC* code : table->codes)
            text += code->name + "{" + describe(code->fields) + "}";
        text += ")";
    }
    return text;
}

struct Case
{
    const char* what;
    std::string lines;
    // The text that Describe must give; it is empty when no table is left.
    const char* tables;
};

// Table T in a category, with its code field: without the category a V.9 file yields no table, and
// without the code field no code is taken. In POLE the second value is the order and the third the
// type. The line break at the end lets the cases append lines.
const std::string start = "WERSJA=V.9\nKATEGORIA=EGiB\nGRUPA=T,t\nPOLE=_code,1,2,8,0,0,Kod\n";

TEST(Catalogue, ReadsLinesByTheirState)
{
    // A POLE behind a KOD belongs to that code, and the table gets a copy that gathers the values
    // of all its codes: A with 5 and B with 5 and 6 leave x=5=6 in the table. A refused KOD takes
    // the lines behind it along. That is why "codes before the code field" ends as T(:): the _code
    // field goes down with the refused A, so B finds no code field either.
    const Case cases[] = {
        {"a code with a field of its own", start + "KOD=1,A,,1\nPOLE=x,2,2,0,0,0,X\nWART=5\n", "T(_code,x=5:A{x=5})"},
        {"no category", "WERSJA=V.9\nGRUPA=T,t\nPOLE=_code,1,2,8,0,0,Kod\nKOD=1,A,,1\n", ""},
        {"an empty category ends the tables", start + "KATEGORIA=\nGRUPA=U,u\n", "T(_code:)"},
        {"an older version needs no category", "WERSJA=V.5\nGRUPA=T,t\n", "T(:)"},
        {"an older version passes over categories", "WERSJA=V.5\nKATEGORIA=\nGRUPA=T,t\n", "T(:)"},
        {"an older version keeps the tables before it", start + "WERSJA=V.5\nGRUPA=U,u\n", "T(_code:)U(:)"},
        {"the code field of the oldest versions", "WERSJA=V.3\nGRUPA=T,t\nPOLE=_code.n,1,2,8,0,0,Kod\nKOD=1,A,,1\n",
         "T(_code:A{})"},
        {"an empty table takes nothing", start + "GRUPA=\nKOD=1,A,,1\n", "T(_code:)"},
        {"codes before the code field",
         "WERSJA=V.9\nKATEGORIA=K\nGRUPA=T,t\nKOD=1,A,,1\nPOLE=_code,1,2,8,0,0,Kod\nKOD=2,B,,1\n", "T(:)"},
        {"number 0", start + "KOD=0,A,,1\n", "T(_code:)"},
        {"no name", start + "KOD=1,,,1\n", "T(_code:)"},
        {"a refused code takes its lines along", start + "KOD=0,A,,1\nPOLE=x,2,2,0,0,0,X\nWART=5\nKOD=2,B,,1\n",
         "T(_code:B{})"},
        {"a key in lower case", start + "kod=1,A,,1\n", "T(_code:)"},
        {"a blank behind the key", start + "KOD =1,A,,1\n", "T(_code:)"},
        {"a comment", start + ";KOD=1,A,,1\n", "T(_code:)"},
        {"a field with six values", start + "POLE=x,2,1,0,0,0\n", "T(_code:)"},
        {"a value of a text field", start + "POLE=x,2,1,0,0,0,X\nWART=5\n", "T(_code,x:)"},
        {"a value of a dictionary field", start + "POLE=x,2,9,0,0,0,X\nWART=5\n", "T(_code,x=5:)"},
        {"fields come in their order", start + "POLE=x,4,1,0,0,0,X\nPOLE=y,3,1,0,0,0,Y\n", "T(_code,y,x:)"},
        {"codes share the table's copy of a field",
         start + "KOD=1,A,,1\nPOLE=x,2,2,0,0,0,X\nWART=5\nKOD=2,B,,1\nPOLE=x,2,2,0,0,0,X\nWART=5\nWART=6\n",
         "T(_code,x=5=6:A{x=5}B{x=5=6})"},
        {"only the section of tables", start + "[INNE]\nKOD=1,A,,1\n", "T(_code:)"},
    };
    for (const Case& each : cases) {
        // Each case has a host of its own, so messages are counted apart. Lines that do not apply
        // must be passed over without an error or a message.
        LoudHost host;
        const Loaded loaded = Read(each.lines, host);
        EXPECT_EQ(Describe(loaded.catalogue), each.tables) << each.what;
        EXPECT_FALSE(loaded.error.IsError()) << each.what;
        EXPECT_EQ(host.messages, 0) << each.what;
    }
}

TEST(Catalogue, SystemFileAddsWholeTablesToTheirCategory)
{
    LoudHost host;
    // The system text meets a known category in another case, a table whose second value T is
    // already known, and a new table.
    const Loaded loaded = Read(start + "KATEGORIA=Inna\nGRUPA=U,u\n", host,
                               "KATEGORIA=egib\nGRUPA=Znana,T\nPOLE=_code,1,2,8,0,0,Kod\nKOD=1,A,,1\n"
                               "GRUPA=Nowa,n\nPOLE=_code,1,2,8,0,0,Kod\nKOD=2,B,,1\n");
    // Znana is dropped together with its code A although its name is new. Nowa joins the category
    // of T and so comes before U, which belongs to the next one.
    EXPECT_EQ(Describe(loaded.catalogue), "T(_code:)Nowa(_code:B{})U(:)");
    ASSERT_EQ(loaded.catalogue.codes.size(), 1u);
    EXPECT_TRUE(loaded.catalogue.codes[0]->flags.Has(CodeFlag::FromSystemFile));
    EXPECT_FALSE(loaded.catalogue.codes[0]->settings.rights.HasAny(CodeRight::Further1));
    // The category egib joined EGiB and made no third entry.
    EXPECT_EQ(loaded.catalogue.categories.size(), 2u);
}

TEST(Catalogue, RefusesUnknownVersionsAndAsksAboutUnknownFlags)
{
    LoudHost host;
    EXPECT_EQ(Read("WERSJA=V.10\n", host).error.GetMessage(),
              "Wersja 'V.10' pliku QvOrvex.ini nie jest obsługiwana przez bieżącą wersję programu!"_pl);

    // 2064 is 2048 + 16, and one of these two bits is unknown. The preset answer of the host
    // accepts the code without that bit, which leaves PlainVisible.
    const std::string unknownFlag = start + "KOD=1,A,,2,0,,0,0,2064\n"; // 0x810
    const Loaded accepted = Read(unknownFlag, host);
    // One question for the flag; the refused version above used the same host and asked nothing.
    EXPECT_EQ(host.messages, 1);
    ASSERT_EQ(accepted.catalogue.codes.size(), 1u);
    EXPECT_EQ(accepted.catalogue.codes[0]->flags, CodeFlag::PlainVisible);
    // With this answer the same line makes the whole read fail.
    host.answer = qv::Answer::No;
    EXPECT_TRUE(Read(unknownFlag, host).error.IsError());
}

TEST(Catalogue, FillsRelationsFromCodesAndTables)
{
    LoudHost host;
    // In R the name b finds code B without regard to case, and nic, which names nothing, is passed
    // over. The second RELACJA has too few values and is refused; its OBIEKTY1 line must not spill
    // over to R, or A would appear among the first codes.
    const Loaded loaded = Read(start + "KOD=1,A,,1\nKOD=2,B,,1\nRELACJA=R,x,y,,17\nOBIEKTY1=b,nic\nOBIEKTY2=T,A\n"
                                       "RELACJA=za,mało\nOBIEKTY1=A\n",
                               host);
    ASSERT_EQ(loaded.catalogue.relations.size(), 1u);
    const RELATIONSTC& relation = *loaded.catalogue.relations[0];
    const auto names = [](const std::vector<const CODESTC*>& codes) {
        std::string text;
        for (const CODESTC* code : codes)
            text += code->name;
        return text;
    };
    EXPECT_EQ(names(relation.firstCodes), "B");
    // T stands for all codes of the table, A and B, and the A named behind it is added once more:
    // duplicates stay.
    EXPECT_EQ(names(relation.secondCodes), "ABA");
    EXPECT_EQ(relation.FirstSide(), HowMany::Any);
    EXPECT_EQ(relation.SecondSide(), HowMany::AtMostOne);
}

TEST(Catalogue, CompletesFieldsAndVertexCodes)
{
    LoudHost host;
    const Loaded loaded = Read(start + "POLE=a,2,1,2,0,0,A,0,G\nPOLE=b,3,1,0,0,0,B,0,G\nPOLE=c,4,1,2,0,0,C,0,H\n"
                                       "POLE=d,5,2,0,0,0,D\nWART=0,Nie\nWART=1,Tak\n"
                                       "POLE=e,6,3,0,0,2,E\nPOLE=f,7,6,0,0,0,F\n"
                                       "KOD=1,P,,1\nKOD=2,L,,2,0,,0,0,2048,,1,7\nKOD=3,M,,4,0,,0,0,2048,,1,1\n",
                               host);
    const std::vector<FIELDDEFSTC>& fields = loaded.catalogue.tables[0]->fields;
    ASSERT_EQ(fields.size(), 7u);
    EXPECT_EQ(fields[1].groupPosition, 1); // "b" follows in the same group
    EXPECT_EQ(fields[3].groupPosition, 4);
    // The field d has just the values 0 and 1, named Nie and Tak, and is therefore taken as a
    // yes-no field.
    EXPECT_TRUE(fields[4].flags.Has(FieldFlag::YesNo | FieldFlag::OfTable));
    // The lines of e and f hold 0 where a length could stand, and defaults that depend on the type
    // take its place.
    EXPECT_EQ(fields[5].maximum, 1e12);
    EXPECT_EQ(fields[6].maximumLength, 15);
    // A point gets the numbers of the codes that list it as a vertex: L lists 1 and 7, M lists 1
    // twice but is entered once. The 7 names no code and still stays in the list of L.
    EXPECT_EQ(loaded.catalogue.codes[0]->vertexCodes, (std::vector{2, 3}));
    EXPECT_EQ(loaded.catalogue.codes[1]->vertexCodes, (std::vector{1, 7}));
}

TEST(Catalogue, TableOfAllGroupsHoldsTheGeneralFields)
{
    LoudHost host;
    // T has an area code and U a point code, while the code of V is of type 64. V therefore adds
    // no field, no value and no code type, although the name _hidden looks like that of a general
    // field.
    const Loaded loaded =
        Read(start + "WART=A\nPOLE=_number,4,1,0,0,0,Numer\nPOLE=_area,5,3,0,2,4,Pole\nPOLE=own,6,1,0,0,0,X\n"
                     "KOD=1,A,,4\nGRUPA=U,u\nPOLE=_code,1,2,8,0,0,Kod\nWART=B\nKOD=2,B,,1\n"
                     "GRUPA=V,v\nPOLE=_code,1,2,8,0,0,Kod\nWART=V\nPOLE=_hidden,2,1,0,0,0,H\nKOD=3,V,,64\n",
             host);
    const auto all = qv::MakeAllGroupsTable(loaded.catalogue);
    std::string names;
    for (const FIELDDEFSTC& field : all->fields)
        names += field.name + " ";
    // The field own is left out, while _object_type and _name are added although no table here
    // defines them.
    EXPECT_EQ(names, "_code _number _area _object_type _name ");
    EXPECT_EQ(all->fields[0].values.size(), 2u);
    EXPECT_EQ(all->fields[2].unit, 4); // one unit for areas of all tables
    // By its order _name belongs right behind _number, although it stands last in the list.
    EXPECT_EQ(all->fields[4].order, all->fields[1].order + 1);
    EXPECT_EQ(all->codeTypes, CodeType::Point | CodeType::Area);
    EXPECT_TRUE(all->identifier.empty());
}

} // namespace
