#pragma once

#include "Containers/UnrealString.h"
#include "Logging/LogVerbosity.h"
#include "UObject/NameTypes.h"

/** Receives lines of text, for example to write them to the log, a console or a file. */
class CORE_API FOutputDevice
{
public:
	FOutputDevice() = default;
	FOutputDevice(const FOutputDevice&) = default;
	FOutputDevice& operator=(const FOutputDevice&) = default;
	virtual ~FOutputDevice() = default;

	virtual void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) = 0;
	virtual void Flush() {}
	/** Is called last. The device releases what it holds. */
	virtual void TearDown() {}

	void Log(const TCHAR* V) { Serialize(V, ELogVerbosity::Log, FName()); }
	void Log(const FString& S) { Log(*S); }
	void Log(const FText& T);
	void Log(const FName& Category, ELogVerbosity::Type Verbosity, const TCHAR* V) { Serialize(V, Verbosity, Category); }
	void Log(const FName& Category, ELogVerbosity::Type Verbosity, const FString& S) { Serialize(*S, Verbosity, Category); }

	template<typename... Types> void Logf(TFormatString<std::type_identity_t<Types>...> Format, Types... Args)
	{
		Log(FString::Printf<Types...>(Format, Args...));
	}

	template<typename... Types>
	void CategorizedLogf(const FName& Category, ELogVerbosity::Type Verbosity, TFormatString<std::type_identity_t<Types>...> Format, Types... Args)
	{
		Serialize(*FString::Printf<Types...>(Format, Args...), Verbosity, Category);
	}
};
