#pragma once

class Form;

/// Marked windows refresh one per turn of the event loop, the longest waiting first, so that keys,
/// mouse and feed get in between however many are open.

void markForRefresh(Form &form);
void unmarkForRefresh(const Form &form);
void refreshMarkedWindows(); ///< all of them, now

/// While the feed has a backlog, the windows together get a quarter of the time.
void setFeedBacklog(bool hasBacklog);
