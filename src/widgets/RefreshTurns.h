#pragma once

class Form;

/// Marked windows refresh one per turn of the event loop, the longest waiting first, so that keys,
/// mouse and feed get in between however many are open.

void markForRefresh(Form &form);
void unmarkForRefresh(const Form &form);
bool isMarkedForRefresh(const Form &form);
void refreshMarkedWindows(); ///< all of them, now

/// While one lives, refreshMarkedWindows() leaves them to their turns: for when the feed does what
/// is otherwise a command, and for commands that take long themselves.
class RefreshesInTurn
{
public:
    RefreshesInTurn();
    ~RefreshesInTurn();
    RefreshesInTurn(const RefreshesInTurn &) = delete;
};

/// While the feed has a backlog, the windows together get a quarter of the time.
void setFeedBacklog(bool hasBacklog);
