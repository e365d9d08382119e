#pragma once

class PrintJob;

/// A window that can be a part of a document with others.
class Printable
{
public:
    /// Below what has been printed so far. The font size is for grids; 0 = their own.
    virtual void printInto(PrintJob &job, int fontSize) = 0;
    /// It works its rows out in steps, and some are still missing.
    virtual bool isFilling() const { return false; }

protected:
    ~Printable() = default;
};
