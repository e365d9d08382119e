#include "LapWatch.h"

#include "LapCharts.h"
#include "Model.h"

bool LapWatch::look()
{
    int count = 0;
    for (const TCompetitorInfo &car : DisplayCompetitors())
        count = std::max(count, car.LapList.size());
    m_changed.clear();
    for (int lap = 0; lap < count; ++lap) {
        if (LapChangedSince(lap, m_revision))
            m_changed.push_back(lap);
    }
    m_revision = LapRevision();
    return std::exchange(m_wasReplayed, ReplayState.Active) == ReplayState.Active;
}
