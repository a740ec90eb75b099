#pragma once

#include "Logging/LogVerbosity.h"
#include "UObject/NameTypes.h"

/** A subject of the log with the verbosity down to which it is written. It registers itself, and goes with its library. */
class CORE_API FLogCategoryBase
{
public:
	FLogCategoryBase(const TCHAR* InCategoryName, ELogVerbosity::Type InDefaultVerbosity, ELogVerbosity::Type InCompileTimeVerbosity);
	~FLogCategoryBase();
	FLogCategoryBase(const FLogCategoryBase&) = delete;
	FLogCategoryBase& operator=(const FLogCategoryBase&) = delete;

	bool IsSuppressed(ELogVerbosity::Type Level) const { return (Level & ELogVerbosity::VerbosityMask) > GetVerbosity(); }

	/** Never below Fatal, never beyond what is compiled in. */
	void SetVerbosity(ELogVerbosity::Type Verbosity);
	ELogVerbosity::Type GetVerbosity() const { return ELogVerbosity::Type(__atomic_load_n(&Verbosity, __ATOMIC_RELAXED)); }
	void ResetFromDefault() { SetVerbosity(DefaultVerbosity); }

	const FName& GetCategoryName() const { return CategoryName; }

private:
	uint8 Verbosity; // read by all threads. <atomic> would cost every file more than all other headers
	const ELogVerbosity::Type DefaultVerbosity;
	const ELogVerbosity::Type MaxVerbosity;
	const FName CategoryName;
};

template<ELogVerbosity::Type InDefaultVerbosity, ELogVerbosity::Type InCompileTimeVerbosity> class FLogCategory : public FLogCategoryBase
{
public:
	static constexpr ELogVerbosity::Type CompileTimeVerbosity = InCompileTimeVerbosity;

	explicit FLogCategory(const TCHAR* InCategoryName)
		: FLogCategoryBase(InCategoryName, InDefaultVerbosity, InCompileTimeVerbosity)
	{}
};
