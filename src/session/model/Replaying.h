#pragma once

/// What the rooms below the program know of a log that is played back.

/// The lines come from a log. They have been recorded once, and are not recorded again.
inline bool FeedIsReplayed = false;
/// The replay jumps to a time: the decoders take only what the clocks and entries need.
inline bool SkipRecords = false;
/// The session has come from a log, which may be closed by now. It replaces no file that the real
/// one has left.
inline bool SessionIsReplayed = false;
