/*
 * Makes up the entry list of an event from fixed word lists and a random generator. makeEntries()
 * draws for one car after another, and indexes into the lists wrap round at their ends. Adding,
 * dropping or reordering a draw changes the entries that an existing seed gives. Numbers are kept
 * unique by a set, transponders by spaced ranges and drivers by arithmetic.
 */
#include "Entries.h"

#include <array>
#include <set>

using namespace Qt::Literals::StringLiterals;

namespace feed {

namespace {

constexpr std::array FirstNames{
    "Adam",  "Alice",  "Andre", "Anna",  "Bruno",  "Carla", "Chris",  "Daniel", "David",  "Elena",
    "Emil",  "Erik",   "Felix", "Grace", "Hannah", "Hugo",  "Ivan",   "Jack",   "James",  "Jonas",
    "Julia", "Karl",   "Katie", "Laura", "Leo",    "Lucas", "Marco",  "Maria",  "Martin", "Mateo",
    "Nina",  "Oliver", "Oscar", "Paul",  "Pierre", "Rosa",  "Samuel", "Simon",  "Sofia",  "Tom"};
constexpr std::array LastNames{
    "Almeida", "Andersson", "Baker",     "Barros",    "Becker",    "Bennett",  "Blanc",
    "Carter",  "Conti",     "Costa",     "Dahl",      "de Vries",  "Dubois",   "Eriksen",
    "Falk",    "Ferrante",  "Fischer",   "Foster",    "Garnier",   "Gray",     "Hansen",
    "Hayes",   "Hoffmann",  "Hughes",    "Ivarsson",  "Jansen",    "Keller",   "Kowalski",
    "Lambert", "Larsen",    "Lindqvist", "Lopez",     "Marchetti", "Mendes",   "Miller",
    "Moreau",  "Murphy",    "Novak",     "O'Brien",   "Okafor",    "Olsen",    "Parker",
    "Pereira", "Petrov",    "Quinn",     "Ricci",     "Rossi",     "Sato",     "Schmidt",
    "Silva",   "Svensson",  "Tanaka",    "Taylor",    "Torres",    "van Dijk", "Vega",
    "Walker",  "Weber",     "Wright",    "Zimmermann"};
constexpr std::array Teams{"Northgate Racing",    "Halden, Roe & Sons",    "Blue Ridge Motorsport",
                           "Atelier Sud",         "Kestrel Autosport",     "Harbour Lane",
                           "Redwood Competition", "Team Meridian",         "Silverbrook Racing",
                           "Scuderia Lago",       "Granite Peak",          "Oakfield Engineering",
                           "Polaris Motorsport",  "Riverside Garage",      "Equipe Beaumont",
                           "Ironbridge Racing",   "Cedar Point Autosport", "Falcon Works",
                           "Lighthouse Racing",   "Stonefield Performance"};
constexpr std::array Makes{"Aurelia", "Corvin",  "Drake",  "Estrada",
                           "Halcyon", "Lynwood", "Merlin", "Vantor"};

template <size_t Size>
QString pick(const std::array<const char *, Size> &texts, int index)
{
    return QLatin1StringView(texts[index % Size]);
}

/// Mostly "7" or "85", here and there "03": a number is a text.
QString freeNumber(std::set<QString> &taken, Random &random)
{
    // Draws until the text is new; "3" and "03" count as two. The caller must ask for fewer
    // numbers than there are texts, or the loop never ends.
    for (;;) {
        const int value = random.between(1, 99);
        const QString number =
            value < 10 && random.chance(300) ? u"0%1"_s.arg(value) : QString::number(value);
        if (taken.insert(number).second)
            return number;
    }
}

/// No two drivers have the same name: every index up to the number of pairs gives another one.
Driver driverOf(int index)
{
    // 40 first and 60 last names are in step again after 120 persons. Shifting the last name by
    // one each time makes new pairs: person 0 is Adam Almeida, person 120 Adam Andersson. Other
    // list lengths need another Repeat.
    constexpr int Repeat = 120; // after which both lists stand at their start again
    const int pairs = int(FirstNames.size() * LastNames.size());
    // 1357 and the 2400 pairs have no common factor, so each pair comes once before one returns.
    // Index 1 gives person 1357: first name 37, Simon, and last name 1357 + 11 = 1368, which wraps
    // to 48, Schmidt.
    const int person = int(index * qint64(1357) % pairs);
    return {pick(FirstNames, person), pick(LastNames, person + person / Repeat)};
}

} // namespace

std::vector<QString> classNames(bool oval, int count)
{
    std::vector<QString> names{u"DPi"_s, u"LMP2"_s, u"GTLM"_s, u"GTD"_s};
    if (oval)
        names = {u"Pro"_s, u"Am"_s, u"GS"_s, u"ST"_s};
    // A count above four would add empty names.
    names.resize(count);
    return names;
}

std::vector<Entry> makeEntries(int cars, int classes, int driversPerCar, Random &random)
{
    std::set<QString> numbers;
    const int firstDriver = random.below(1000);
    std::vector<Entry> entries;
    for (int i = 0; i < cars; ++i) {
        Entry entry;
        entry.number = freeNumber(numbers, random);
        // The ranges of two cars can't overlap while the draw stays below 100000: the first car
        // ends at 1099999, the second begins at 1100003.
        entry.transponder = 1000000 + i * 100003 + random.below(100000);
        // Splits the list into even blocks: with 30 cars in 3 classes, car 9 gets 27 / 30 = 0 and
        // car 10 gets 1.
        entry.carClass = i * classes / cars;
        entry.make = pick(Makes, entry.carClass * 2 + random.below(3));
        // With 20 teams, the 21st car belongs to the first car's team again.
        entry.team = pick(Teams, firstDriver + i);
        for (int driver = 0; driver < driversPerCar; ++driver)
            entry.drivers.push_back(driverOf(firstDriver + i * driversPerCar + driver));
        entries.push_back(entry);
    }
    return entries;
}

} // namespace feed
