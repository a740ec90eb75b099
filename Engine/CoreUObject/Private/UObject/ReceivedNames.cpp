#include "UObject/ReceivedNames.h"

#include "HAL/IConsoleManager.h"
#include "Logging/LogMacros.h"

#include <utility>

DEFINE_LOG_CATEGORY_STATIC(LogReceivedNames, Log, All);

namespace
{
	TAutoConsoleVariable<int32> CVarMaxClientNameBytes(TEXT("net.MaxClientNameBytes"), 32 * 1024 * 1024,
		TEXT("Bytes that all clients together may add to the name table while the server runs. One client may add a 128th of it, however often it joins."));

	constexpr int32 NumClientShares = 128;
	constexpr int32 BytesOfNameEntry = 48; // the size of an entry in the name table, without its text

	thread_local int32* CurrentClientNameBytes = nullptr;
	int32 AllClientNameBytes = 0;
	bool bHasWarned = false;

	/** Charges a new name to the client and to the process. Returns false, and charges nothing, if either cannot afford it. */
	bool ChargeName(FStringView Text, int32& ClientNameBytes)
	{
		const int32 Cost = BytesOfNameEntry + Text.Len() * int32(sizeof(TCHAR));
		const int32 Budget = CVarMaxClientNameBytes.GetValueOnGameThread();
		if (Cost > Budget / NumClientShares - ClientNameBytes)
		{
			return false;
		}
		if (Cost > Budget - AllClientNameBytes)
		{
			UE_CLOG(!bHasWarned, LogReceivedNames, Warning, TEXT("Clients have used up net.MaxClientNameBytes. Their new names are read as None from now on"));
			bHasWarned = true;
			return false;
		}
		ClientNameBytes += Cost;
		AllClientNameBytes += Cost;
		return true;
	}
}

FName MakeReceivedName(FStringView Text)
{
	if (!CurrentClientNameBytes)
	{
		return FName(Text);
	}
	// A new spelling of a known name would take an entry too, so the known spelling is used.
	const FName Known(Text, FNAME_Find);
	if (!Known.IsNone() || Text.IsEmpty() || Text.Equals(TEXT("None"), ESearchCase::IgnoreCase))
	{
		return Known;
	}
	return ChargeName(Text, *CurrentClientNameBytes) ? FName(Text) : FName();
}

FClientNameScope::FClientNameScope(int32* ClientNameBytes)
	: Outer(std::exchange(CurrentClientNameBytes, ClientNameBytes))
{}

FClientNameScope::~FClientNameScope() { CurrentClientNameBytes = Outer; }
