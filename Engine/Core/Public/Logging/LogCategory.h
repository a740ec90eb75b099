#pragma once

#include "Logging/LogVerbosity.h"
#include "UObject/NameTypes.h"

#include <atomic>

/** A subject of the log with the verbosity down to which it is written. It registers itself, and goes with its library. */
class CORE_API FLogCategoryBase
{
public:
	FLogCategoryBase(const TCHAR* InCategoryName, ELogVerbosity::Type InDefaultVerbosity, ELogVerbosity::Type InCompileTimeVerbosity);
	~FLogCategoryBase();
	FLogCategoryBase(const FLogCategoryBase&) = delete;
	FLogCategoryBase& operator=(const FLogCategoryBase&) = delete;

	bool IsSuppressed(ELogVerbosity::Type Level) const { return (Level & ELogVerbosity::VerbosityMask) > Verbosity.load(std::memory_order_relaxed); }

	/** Never below Fatal, never beyond what is compiled in. */
	void SetVerbosity(ELogVerbosity::Type Verbosity);
	ELogVerbosity::Type GetVerbosity() const { return ELogVerbosity::Type(Verbosity.load(std::memory_order_relaxed)); }
	ELogVerbosity::Type GetDefaultVerbosity() const { return DefaultVerbosity; }
	ELogVerbosity::Type GetCompileTimeVerbosity() const { return MaxVerbosity; }
	void ResetFromDefault() { SetVerbosity(DefaultVerbosity); }

	const FName& GetCategoryName() const { return CategoryName; }

private:
	std::atomic<uint8> Verbosity;
	const ELogVerbosity::Type DefaultVerbosity;
	const ELogVerbosity::Type MaxVerbosity;
	const FName CategoryName;
};

template<ELogVerbosity::Type InDefaultVerbosity, ELogVerbosity::Type InCompileTimeVerbosity>
class FLogCategory : public FLogCategoryBase
{
public:
	static constexpr ELogVerbosity::Type CompileTimeVerbosity = InCompileTimeVerbosity;

	explicit FLogCategory(const TCHAR* InCategoryName) : FLogCategoryBase(InCategoryName, InDefaultVerbosity, InCompileTimeVerbosity) {}
};
