#pragma once

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Containers/UnrealString.h"
#include "CoreGlobals.h"
#include "HAL/CriticalSection.h"
#include "Templates/Function.h"
#include "Templates/UniquePtr.h"
#include "UObject/NameTypes.h"

/** One value as it stands behind the '='. */
struct FConfigValue
{
	FConfigValue() = default;
	FConfigValue(const FString& InValue)
		: Value(InValue)
	{}
	FConfigValue(const TCHAR* InValue)
		: Value(InValue)
	{}

	const FString& GetValue() const { return Value; }
	bool operator==(const FConfigValue& Other) const { return Value.Equals(Other.Value, ESearchCase::CaseSensitive); }

private:
	FString Value;
};

/** A section's keys and values in the order of the file. A key with several values is an array. */
class CORE_API FConfigSection
{
public:
	struct FEntry
	{
		FName Key;
		FConfigValue Value;

		bool operator==(const FEntry& Other) const { return Key == Other.Key && Value == Other.Value; }
	};

	const FConfigValue* Find(FName Key) const;
	bool Contains(FName Key) const { return Find(Key) != nullptr; }
	void MultiFind(FName Key, TArray<FConfigValue>& OutValues, bool bMaintainOrder = true) const;
	int32 Num() const { return Entries.Num(); }
	TArray<FName> GetKeys() const;

	void Add(FName Key, const FConfigValue& Value) { Entries.Add({ Key, Value }); }
	void AddUnique(FName Key, const FConfigValue& Value);
	/** One value in the place of all that the key had. */
	void Set(FName Key, const FConfigValue& Value);
	void SetArray(FName Key, const TArray<FString>& Values);
	int32 Remove(FName Key);
	int32 RemoveSingle(FName Key, const FConfigValue& Value);
	void Empty() { Entries.Empty(); }

	auto begin() const { return Entries.begin(); }
	auto end() const { return Entries.end(); }

	bool operator==(const FConfigSection& Other) const { return Entries == Other.Entries; }

private:
	TArray<FEntry> Entries;
};

/**
 * The sections of a configuration file, laid over those of the files below it. Lines are "Key=Value"; "+Key=" adds a value
 * that is not there yet, ".Key=" adds one in any case, "-Key=" takes one away and "!Key=" all. ';' begins a comment line, a
 * backslash at the end continues a line, and a value in quotes keeps its blanks and escapes.
 */
class CORE_API FConfigFile
{
public:
	bool Dirty = false; // differs from what is on disk
	bool NoSave = false; // never written
	FName Name;

	/** Lays a file over what is there. False when it cannot be read; lines that make no sense are logged and skipped. */
	bool Combine(const FString& Filename);
	void CombineFromBuffer(const FString& Buffer, const FString& NameForMessages = FString());
	/** Only what the file says, nothing of what was there. */
	bool Read(const FString& Filename);

	/** Writes what differs from Below, or everything without it, in one step. */
	bool Write(const FString& Filename, const FConfigFile* Below = nullptr) const;
	void WriteToString(FString& Text, const FConfigFile* Below = nullptr) const;

	const FConfigSection* FindSection(const FString& SectionName) const { return Sections.Find(SectionName); }
	FConfigSection* FindSection(const FString& SectionName) { return Sections.Find(SectionName); }
	FConfigSection* FindOrAddSection(const FString& SectionName);
	bool Contains(const FString& SectionName) const { return Sections.Contains(SectionName); }
	bool RemoveSection(const FString& SectionName);
	void GetKeys(TArray<FString>& OutSectionNames) const { Sections.GetKeys(OutSectionNames); }
	int32 Num() const { return Sections.Num(); }
	void Empty() { Sections.Empty(); }

	bool GetString(const TCHAR* Section, const TCHAR* Key, FString& Value) const;
	bool GetInt(const TCHAR* Section, const TCHAR* Key, int32& Value) const;
	bool GetInt64(const TCHAR* Section, const TCHAR* Key, int64& Value) const;
	bool GetFloat(const TCHAR* Section, const TCHAR* Key, float& Value) const;
	bool GetBool(const TCHAR* Section, const TCHAR* Key, bool& Value) const;
	int32 GetArray(const TCHAR* Section, const TCHAR* Key, TArray<FString>& Value) const;
	void SetString(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value);
	void SetFloat(const TCHAR* Section, const TCHAR* Key, float Value);
	void SetBool(const TCHAR* Section, const TCHAR* Key, bool Value);
	void SetArray(const TCHAR* Section, const TCHAR* Key, const TArray<FString>& Value);

private:
	TMap<FString, FConfigSection> Sections;
};

/**
 * All configuration of the process. A known file goes by its base name ("Engine", "Game", "GameUserSettings"...): its values
 * come from the engine's and the project's Default*.ini, then the file in the saved folder, which is the only one written.
 * Any other file goes by its path. Safe on any thread, but for the pointers it hands out.
 */
class CORE_API FConfigCacheIni
{
public:
	FConfigCacheIni();
	~FConfigCacheIni();
	FConfigCacheIni(const FConfigCacheIni&) = delete;
	FConfigCacheIni& operator=(const FConfigCacheIni&) = delete;

	/** Forgets what was read, and tells everyone that the configuration can be asked. */
	static void InitializeConfigSystem();

	/** The variant of the product, from -CustomConfig=: Config/Custom/<name>/Default*.ini lie over the project's. */
	static FString GetCustomConfigString();

	/** Gives the console variables what the configuration and then the command line (-dpcvars=a=1,b=2) say. */
	static void LoadConsoleVariablesFromINI();

	bool GetString(const TCHAR* Section, const TCHAR* Key, FString& Value, const FString& Filename);
	bool GetInt(const TCHAR* Section, const TCHAR* Key, int32& Value, const FString& Filename);
	bool GetInt64(const TCHAR* Section, const TCHAR* Key, int64& Value, const FString& Filename);
	bool GetFloat(const TCHAR* Section, const TCHAR* Key, float& Value, const FString& Filename);
	bool GetBool(const TCHAR* Section, const TCHAR* Key, bool& Value, const FString& Filename);
	int32 GetArray(const TCHAR* Section, const TCHAR* Key, TArray<FString>& Out, const FString& Filename);
	FString GetStr(const TCHAR* Section, const TCHAR* Key, const FString& Filename);

	// Into memory. Flush brings it to the disk.
	void SetString(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value, const FString& Filename);
	void SetInt(const TCHAR* Section, const TCHAR* Key, int32 Value, const FString& Filename);
	void SetFloat(const TCHAR* Section, const TCHAR* Key, float Value, const FString& Filename);
	void SetBool(const TCHAR* Section, const TCHAR* Key, bool Value, const FString& Filename);
	void SetArray(const TCHAR* Section, const TCHAR* Key, const TArray<FString>& Value, const FString& Filename);
	bool RemoveKey(const TCHAR* Section, const TCHAR* Key, const FString& Filename);
	bool EmptySection(const TCHAR* Section, const FString& Filename);

	/** The lines "Key=Value" of a section. */
	bool GetSection(const TCHAR* Section, TArray<FString>& Result, const FString& Filename);
	bool ForEachEntry(TFunctionRef<void(const TCHAR* Key, const TCHAR* Value)> Visitor, const TCHAR* Section, const FString& Filename);
	const FConfigSection* GetSection(const TCHAR* Section, bool Force, const FString& Filename);

	/** Null for a path without a file. */
	FConfigFile* FindConfigFile(const FString& Filename);
	FConfigFile* Find(const FString& Filename) { return FindConfigFile(Filename); }
	/** Where a file is saved. */
	static FString GetDestIniFilename(const FString& Filename);

	/** Writes what was changed: one file, or all. With bRead the next question reads from the disk again. False if a file could not be written. */
	bool Flush(bool bRead, const FString& Filename = FString());
	/** Nothing is written while it is off: for tests and tools. */
	void DisableFileOperations() { bAreFileOperationsDisabled = true; }

private:
	struct FBranch;

	FBranch* FindBranch(const FString& Filename, bool bCreate = false);

	FCriticalSection Lock;
	TMap<FString, TUniquePtr<FBranch>> Branches;
	bool bAreFileOperationsDisabled = false;
};
