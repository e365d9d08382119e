#pragma once

/// Empties the model and the session tables before a new run; settings, weather and the names of
/// the pit lines stay.
void ClearSession();
