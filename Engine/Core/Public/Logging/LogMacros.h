#pragma once

#include "Containers/UnrealString.h"
#include "Logging/LogCategory.h"

#include <type_traits>

/** The log macros call these functions for lines that will be written. */
struct CORE_API FMsg
{
	static void Log(const ANSICHAR* File, int32 Line, const FLogCategoryBase& Category, ELogVerbosity::Type Verbosity, const FString& Message);
	static void Log(const ANSICHAR* File, int32 Line, const FName& Category, ELogVerbosity::Type Verbosity, const FString& Message);
	/** Writes the line to every device, flushes them and ends the process. */
	[[noreturn]] static void Fatal(const ANSICHAR* File, int32 Line, const FName& Category, const FString& Message);
};

#define DECLARE_LOG_CATEGORY_EXTERN(CategoryName, DefaultVerbosity, CompileTimeVerbosity) \
	extern class FLogCategory##CategoryName : public FLogCategory<ELogVerbosity::DefaultVerbosity, ELogVerbosity::CompileTimeVerbosity> \
	{ \
	public: \
		FLogCategory##CategoryName() \
			: FLogCategory(TEXT(#CategoryName)) \
		{} \
	} CategoryName

#define DEFINE_LOG_CATEGORY(CategoryName) FLogCategory##CategoryName CategoryName

#define DEFINE_LOG_CATEGORY_STATIC(CategoryName, DefaultVerbosity, CompileTimeVerbosity) \
	static class FLogCategory##CategoryName : public FLogCategory<ELogVerbosity::DefaultVerbosity, ELogVerbosity::CompileTimeVerbosity> \
	{ \
	public: \
		FLogCategory##CategoryName() \
			: FLogCategory(TEXT(#CategoryName)) \
		{} \
	} CategoryName

/** Writes a line with printf arguments. They are only evaluated if the line will be written. */
#define UE_LOG(CategoryName, Verbosity, Format, ...) UE_CLOG(true, CategoryName, Verbosity, Format __VA_OPT__(, ) __VA_ARGS__)

/** Writes a line if the condition is true. The condition is evaluated last. */
#define UE_CLOG(Condition, CategoryName, Verbosity, Format, ...) \
	do \
	{ \
		if constexpr (ELogVerbosity::Verbosity == ELogVerbosity::Fatal) \
		{ \
			if (Condition) \
			{ \
				FMsg::Fatal(__FILE__, __LINE__, (CategoryName).GetCategoryName(), FString::Printf(Format __VA_OPT__(, ) __VA_ARGS__)); \
			} \
		} \
		else if constexpr (ELogVerbosity::Verbosity <= std::remove_reference_t<decltype(CategoryName)>::CompileTimeVerbosity) \
		{ \
			if (!(CategoryName).IsSuppressed(ELogVerbosity::Verbosity) && (Condition)) \
			{ \
				FMsg::Log(__FILE__, __LINE__, (CategoryName), ELogVerbosity::Verbosity, FString::Printf(Format __VA_OPT__(, ) __VA_ARGS__)); \
			} \
		} \
	} while (false)

#define UE_LOG_ACTIVE(CategoryName, Verbosity) \
	(ELogVerbosity::Verbosity <= std::remove_reference_t<decltype(CategoryName)>::CompileTimeVerbosity \
		&& !(CategoryName).IsSuppressed(ELogVerbosity::Verbosity))
#define UE_SET_LOG_VERBOSITY(CategoryName, Verbosity) (CategoryName).SetVerbosity(ELogVerbosity::Verbosity)

/** For lines that need no category of their own. */
DECLARE_LOG_CATEGORY_EXTERN(LogTemp, Log, All);
