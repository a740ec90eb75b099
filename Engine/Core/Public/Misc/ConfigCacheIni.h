#pragma once

#include "Containers/Array.h"
#include "Containers/Map.h"
#include "Containers/UnrealString.h"
#include "CoreGlobals.h"
#include "HAL/CriticalSection.h"
#include "Templates/Function.h"
#include "Templates/UniquePtr.h"
#include "UObject/NameTypes.h"

/** One value of a key, as it is written behind the '='. */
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

/** The keys and values of a section, in the order of the file. A key may have several values, which form an array. */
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
	/** Replaces all values of the key by this one. */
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
 * The sections of a configuration file, merged with those of the files that were read before. Lines have the form "Key=Value". "+Key="
 * adds a value if the key does not have it yet, ".Key=" always adds one, "-Key=" removes a value and "!Key=" removes all. ';' begins a
 * comment line, and a backslash at the end continues a line. A value in quotes keeps its spaces and may have escape sequences.
 */
class CORE_API FConfigFile
{
public:
	bool Dirty = false; // set if the file on disk is out of date
	bool NoSave = false; // set if the file must not be written
	FName Name;

	/** Reads a file and merges it with the present values. Returns false if it cannot be read. Logs and skips faulty lines. */
	bool Combine(const FString& Filename);
	void CombineFromBuffer(const FString& Buffer, const FString& NameForMessages = FString());
	/** Replaces the present values by those of a file. */
	bool Read(const FString& Filename);

	/** Writes the values that differ from those of Below, or all without it. The file is replaced in one step. */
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
 * The configuration of the process. Known files have short names, such as "Engine", "Game" or "GameUserSettings". Their values come from
 * the Default*.ini files of the engine and of the project, and then from the file in the saved folder, which is the only one that is
 * written. Any other file is named by its path. All threads may call the functions, but must not share the pointers that they return.
 */
class CORE_API FConfigCacheIni
{
public:
	FConfigCacheIni();
	~FConfigCacheIni();
	FConfigCacheIni(const FConfigCacheIni&) = delete;
	FConfigCacheIni& operator=(const FConfigCacheIni&) = delete;

	/** Forgets all values, and broadcasts that the configuration can be read. */
	static void InitializeConfigSystem();

	/**
	 * Returns the name of a configuration variant, from the switch -CustomConfig=. The files Config/Custom/<name>/Default*.ini are
	 * merged over those of the project.
	 */
	static FString GetCustomConfigString();

	/** Sets the console variables from the configuration, and then from the command line (-dpcvars=a=1,b=2). */
	static void LoadConsoleVariablesFromINI();

	bool GetString(const TCHAR* Section, const TCHAR* Key, FString& Value, const FString& Filename);
	bool GetInt(const TCHAR* Section, const TCHAR* Key, int32& Value, const FString& Filename);
	bool GetInt64(const TCHAR* Section, const TCHAR* Key, int64& Value, const FString& Filename);
	bool GetFloat(const TCHAR* Section, const TCHAR* Key, float& Value, const FString& Filename);
	bool GetBool(const TCHAR* Section, const TCHAR* Key, bool& Value, const FString& Filename);
	int32 GetArray(const TCHAR* Section, const TCHAR* Key, TArray<FString>& Out, const FString& Filename);
	FString GetStr(const TCHAR* Section, const TCHAR* Key, const FString& Filename);

	// Changes a value in memory. Flush writes it to the disk.
	void SetString(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value, const FString& Filename);
	void SetInt(const TCHAR* Section, const TCHAR* Key, int32 Value, const FString& Filename);
	void SetFloat(const TCHAR* Section, const TCHAR* Key, float Value, const FString& Filename);
	void SetBool(const TCHAR* Section, const TCHAR* Key, bool Value, const FString& Filename);
	void SetArray(const TCHAR* Section, const TCHAR* Key, const TArray<FString>& Value, const FString& Filename);
	bool RemoveKey(const TCHAR* Section, const TCHAR* Key, const FString& Filename);
	bool EmptySection(const TCHAR* Section, const FString& Filename);

	/** Returns the lines of a section as "Key=Value". */
	bool GetSection(const TCHAR* Section, TArray<FString>& Result, const FString& Filename);
	bool ForEachEntry(TFunctionRef<void(const TCHAR* Key, const TCHAR* Value)> Visitor, const TCHAR* Section, const FString& Filename);
	const FConfigSection* GetSection(const TCHAR* Section, bool Force, const FString& Filename);

	/** Returns null if the name is the path of a file that does not exist. */
	FConfigFile* FindConfigFile(const FString& Filename);
	FConfigFile* Find(const FString& Filename) { return FindConfigFile(Filename); }
	/** Returns the path to which a file is saved. */
	static FString GetDestIniFilename(const FString& Filename);

	/**
	 * Writes the changed files, or only the given one. With bRead, the files are read again when they are next needed. Returns
	 * false if a file could not be written.
	 */
	bool Flush(bool bRead, const FString& Filename = FString());
	/** Stops the functions from writing files, for tests and tools. */
	void DisableFileOperations() { bAreFileOperationsDisabled = true; }

private:
	struct FBranch;

	FBranch* FindBranch(const FString& Filename, bool bCreate = false);

	FCriticalSection Lock;
	TMap<FString, TUniquePtr<FBranch>> Branches;
	bool bAreFileOperationsDisabled = false;
};
