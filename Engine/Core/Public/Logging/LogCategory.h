#pragma once

#include "Logging/LogVerbosity.h"
#include "UObject/NameTypes.h"

/** A category of log lines, with the least important verbosity that is still written. It registers itself, and unregisters when its library is unloaded. */
class CORE_API FLogCategoryBase
{
public:
	FLogCategoryBase(const TCHAR* InCategoryName, ELogVerbosity::Type InDefaultVerbosity, ELogVerbosity::Type InCompileTimeVerbosity);
	~FLogCategoryBase();
	FLogCategoryBase(const FLogCategoryBase&) = delete;
	FLogCategoryBase& operator=(const FLogCategoryBase&) = delete;

	bool IsSuppressed(ELogVerbosity::Type Level) const { return (Level & ELogVerbosity::VerbosityMask) > GetVerbosity(); }

	/** Changes the verbosity. Fatal lines are always written, and lines that were not compiled in never are. */
	void SetVerbosity(ELogVerbosity::Type Verbosity);
	ELogVerbosity::Type GetVerbosity() const { return ELogVerbosity::Type(__atomic_load_n(&Verbosity, __ATOMIC_RELAXED)); }
	void ResetFromDefault() { SetVerbosity(DefaultVerbosity); }

	const FName& GetCategoryName() const { return CategoryName; }

private:
	uint8 Verbosity; // all threads read it; std::atomic would make every file slower to compile than all other headers together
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
