/*
 * Hooks each object into the engine's log while it lives and keeps the lines of its category under
 * a lock, which the queries take too, since other threads may log meanwhile.
 */
#include "LogLines.h"

#include "Misc/OutputDeviceRedirector.h"
#include "Misc/ScopeLock.h"

FLogLines::FLogLines(FName InCategory)
	: Category(InCategory)
{
	FOutputDeviceRedirector::Get()->AddOutputDevice(this);
}

FLogLines::~FLogLines() { FOutputDeviceRedirector::Get()->RemoveOutputDevice(this); }

void FLogLines::Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& InCategory)
{
	if (Category.IsNone() || Category == InCategory)
	{
		FScopeLock Scope(&Lock);
		Lines.Add({ InCategory, Verbosity, V });
	}
}

TArray<FLogLines::FLine> FLogLines::Get() const
{
	FScopeLock Scope(&Lock);
	return Lines;
}

int32 FLogLines::Count(const TCHAR* Text) const
{
	FScopeLock Scope(&Lock);
	int32 Result = 0;
	for (const FLine& Line : Lines)
	{
		Result += Line.Text.Contains(Text, ESearchCase::CaseSensitive);
	}
	return Result;
}

int32 FLogLines::CountAtLeast(ELogVerbosity::Type Verbosity) const
{
	FScopeLock Scope(&Lock);
	int32 Result = 0;
	for (const FLine& Line : Lines)
	{
		// Graver verbosities have lower numbers, so asking for Warning (3) also counts Error (2)
		// and Fatal (1), but not Display (4).
		Result += Line.Verbosity <= Verbosity;
	}
	return Result;
}

void FLogLines::Clear()
{
	FScopeLock Scope(&Lock);
	Lines.Reset();
}
