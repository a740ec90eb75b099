#pragma once

#include "Containers/Array.h"
#include "HAL/CriticalSection.h"
#include "Misc/OutputDevice.h"

/** Gathers what is logged while it lives, from any thread. */
class FLogLines final : public FOutputDevice
{
public:
	struct FLine
	{
		FName Category;
		ELogVerbosity::Type Verbosity;
		FString Text;
	};

	/** Of one category, or of all. */
	explicit FLogLines(FName InCategory = FName());
	virtual ~FLogLines() override;

	TArray<FLine> Get() const;
	/** How many lines hold the text. */
	int32 Count(const TCHAR* Text) const;
	bool Contains(const TCHAR* Text) const { return Count(Text) > 0; }
	int32 CountAtLeast(ELogVerbosity::Type Verbosity) const;
	void Clear();

	virtual void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& InCategory) override;

private:
	mutable FCriticalSection Lock;
	TArray<FLine> Lines;
	FName Category;
};
