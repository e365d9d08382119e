#pragma once

#include "CompetitorRecords.h"

#include <vector>

/// The look-ups through which everybody finds a car, a driver, a class, a section or a time line,
/// and adds it. -1 is "not there"; a key of -1 fits any car.

int FindOrAddCompetitor(const QString &Number, int ClassKey = -1, bool AddIfMissing = false,
                        int TransponderKey = -1, int EntryKey = -1, bool ReloadSettings = false);
std::vector<int> FindCompetitorsByNumber(const QString &Number, int ClassKey = -1,
                                         int TransponderKey = -1, int EntryKey = -1);
int FindOrAddTeamDriver(const QString &DriverName, TCompetitorInfo &Competitor);

int FindOrAddClass(const QString &ClassName, bool AddIfMissing);
QString GetClassName(int ClassIndex);
/// For feeds that number their classes: the number is the index, and the list grows to it.
void NameClass(int ClassIndex, const QString &ClassName);
qint32 GetClassColor(const QString &ClassName);
void SetClassColor(const QString &ClassName, qint32 Color);
void readDriveTimes(); ///< of all classes: the user may set them by hand at any time
qint32 GetClassLSPThreshold(const QString &ClassName);
/// The names of the classes, each followed by "_"; "Series" while there are none.
QString seriesOfClasses();

int GetSectionIndex(const QString &SectionName);
int GetSectionIndexByAlias(const QString &Alias);
int FindOrAddTimeLine(const QString &LineName, bool AddIfMissing);

/// Empties the car list, the class list and the orders.
void ClearCompetitors();
/// The session header as it is before a session begins.
void ResetSessionInfo();
/// Keeps a car's colours, graph style and check mark for the next session.
void SaveCarColors(const TCompetitorInfo &Competitor);
/// The same for many cars: the file is written once.
void SaveCarColors(const std::vector<const TCompetitorInfo *> &Competitors);

/// To be called when a car's Number changes or cars change places. Cars that come or go, and
/// another list in the place of this one, are noticed.
void CompetitorNumbersChanged();
