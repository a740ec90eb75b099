/*
 * Keeps layered configuration values in memory, loads them on first use and writes back only what
 * differs from the defaults. Text is parsed into sections, which are ordered lists of entries
 * where a key may occur several times. The cache holds one branch per file name, with the defaults
 * beside the current values. Getters and setters find the branch under a shared lock, changes mark
 * it dirty, and a flush saves it. The last functions pass sections on to console variables. The
 * command line must be set before a file is first loaded, because it can name a custom layer.
 */
#include "Misc/ConfigCacheIni.h"

#include "HAL/FileManager.h"
#include "HAL/IConsoleManager.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigUtilities.h"
#include "Misc/CoreDelegates.h"
#include "Misc/FileHelper.h"
#include "Misc/Parse.h"
#include "Misc/Paths.h"
#include "Misc/ScopeLock.h"

#include <algorithm>

// Section

const FConfigValue* FConfigSection::Find(FName Key) const
{
	// The first entry wins if a key occurs several times. The pointer leads into Entries, so
	// adding or removing an entry can invalidate it.
	const FEntry* Found = Entries.FindByPredicate([Key](const FEntry& Entry) { return Entry.Key == Key; });
	return Found ? &Found->Value : nullptr;
}

void FConfigSection::MultiFind(FName Key, TArray<FConfigValue>& OutValues, bool bMaintainOrder) const
{
	for (const FEntry& Entry : Entries)
	{
		if (Entry.Key == Key)
		{
			OutValues.Add(Entry.Value);
		}
	}
}

TArray<FName> FConfigSection::GetKeys() const
{
	TArray<FName> Keys;
	for (const FEntry& Entry : Entries)
	{
		Keys.AddUnique(Entry.Key);
	}
	return Keys;
}

void FConfigSection::AddUnique(FName Key, const FConfigValue& Value) { Entries.AddUnique({ Key, Value }); }

// Leaves exactly one entry for the key. With A=1, B=2, A=3, setting A to 9 gives A=9, B=2.
void FConfigSection::Set(FName Key, const FConfigValue& Value)
{
	const int32 Index = Entries.IndexOfByPredicate([Key](const FEntry& Entry) { return Entry.Key == Key; });
	if (Index == INDEX_NONE)
	{
		Add(Key, Value);
		return;
	}
	Entries[Index].Value = Value; // the key keeps its position
	// Going backwards keeps the indices still to be visited valid after a removal, and stopping
	// above Index spares the entry just set.
	for (int32 Other = Entries.Num() - 1; Other > Index; --Other)
	{
		if (Entries[Other].Key == Key)
		{
			Entries.RemoveAt(Other);
		}
	}
}

void FConfigSection::SetArray(FName Key, const TArray<FString>& Values)
{
	Remove(Key);
	for (const FString& Value : Values)
	{
		Add(Key, Value);
	}
}

int32 FConfigSection::Remove(FName Key)
{
	return Entries.RemoveAll([Key](const FEntry& Entry) { return Entry.Key == Key; });
}

int32 FConfigSection::RemoveSingle(FName Key, const FConfigValue& Value)
{
	const int32 Index = Entries.Find({ Key, Value });
	if (Index != INDEX_NONE)
	{
		Entries.RemoveAt(Index);
	}
	return Index != INDEX_NONE;
}

// File

namespace
{
	/** If the whole value is in quotes, removes them and the escape sequences. */
	FString ReadValue(const FString& Text)
	{
		const FString Value = Text.TrimStartAndEnd();
		if (!Value.StartsWith(TEXT("\"")))
		{
			return Value;
		}
		// The quotes count only if the closing one is the last character: "a b" becomes a b,
		// whereas "a","b" closes at index 2 and stays as it is.
		for (int32 Index = 1; Index < Value.Len(); ++Index)
		{
			if (Value[Index] == u'\\')
			{
				++Index;
			}
			else if (Value[Index] == u'"')
			{
				return Index == Value.Len() - 1 ? Value.Mid(1, Index - 1).ReplaceEscapedCharWithChar() : Value;
			}
		}
		return Value;
	}

	// Adds quotes where reading would otherwise change the value: outer blanks would be trimmed, a
	// leading quote could be taken as syntax, a final backslash would join the next line, and a
	// line break would split the value.
	FString WriteValue(const FString& Value)
	{
		int32 Ignored = 0;
		const bool bNeedsQuotes = !Value.IsEmpty()
			&& (FChar::IsWhitespace(Value[0]) || FChar::IsWhitespace(Value[Value.Len() - 1]) || Value[0] == u'"' || Value.EndsWith(TEXT("\\"))
				|| Value.FindChar(u'\n', Ignored) || Value.FindChar(u'\r', Ignored));
		return bNeedsQuotes ? TEXT("\"") + Value.ReplaceCharWithEscapedChar() + TEXT("\"") : Value;
	}

	// Writes lines that replace whatever the layers below hold. One value needs just Key=Value,
	// which sets the key. Several values, or none, start with a line that clears the key; with
	// none, that line alone records the removal.
	void WriteKey(FString& Text, FName Key, const TArray<FConfigValue>& Values)
	{
		const FString Name = Key.ToString();
		if (Values.Num() == 1)
		{
			Text += Name + TEXT("=") + WriteValue(Values[0].GetValue()) + TEXT("\n");
			return;
		}
		Text += TEXT("!") + Name + TEXT("=ClearArray\n");
		for (const FConfigValue& Value : Values)
		{
			// The '.' adds without a check for duplicates, whereas '+' would drop a repeated value
			// on reading.
			Text += TEXT(".") + Name + TEXT("=") + WriteValue(Value.GetValue()) + TEXT("\n");
		}
	}
}

bool FConfigFile::Combine(const FString& Filename)
{
	FString Text;
	if (!FPaths::FileExists(Filename) || !FFileHelper::LoadFileToString(Text, *Filename))
	{
		return false;
	}
	CombineFromBuffer(Text, Filename);
	return true;
}

bool FConfigFile::Read(const FString& Filename)
{
	Empty();
	return Combine(Filename);
}

// Applies each line to the current section at once, so later lines override earlier ones. A bad
// line is reported and skipped. Dirty is left alone, so loading by itself causes no write.
void FConfigFile::CombineFromBuffer(const FString& Buffer, const FString& NameForMessages)
{
	TArray<FString> Lines;
	// Empty lines are kept, because the index of a line gives the number in the messages.
	Buffer.ParseIntoArrayLines(Lines, false);

	constexpr int32 MaxMessages = 20;
	int32 NumMessages = 0;
	const auto Complain = [&](int32 Line, const TCHAR* Reason)
	{
		if (++NumMessages <= MaxMessages)
		{
			UE_LOG(LogConfig, Warning, TEXT("%s:%d: %s"), *NameForMessages, Line + 1, Reason);
		}
	};

	FString SectionName;
	FConfigSection* Section = nullptr;
	for (int32 Index = 0; Index < Lines.Num(); ++Index)
	{
		const int32 First = Index;
		FString Line = Lines[Index].TrimStartAndEnd();
		while (Line.EndsWith(TEXT("\\")) && Index + 1 < Lines.Num())
		{
			Line = Line.LeftChop(1) + Lines[++Index].TrimStartAndEnd();
		}
		if (Line.IsEmpty() || Line[0] == u';')
		{
			continue;
		}
		if (Line[0] == u'[')
		{
			const bool bIsClosed = Line.EndsWith(TEXT("]"));
			if (!bIsClosed)
			{
				Complain(First, TEXT("the name of a section ends with ']'"));
			}
			// After a broken header there is no section, so the keys below it are reported instead
			// of landing in the previous section.
			Section = bIsClosed ? FindOrAddSection(Line.Mid(1, Line.Len() - 2)) : nullptr;
			continue;
		}

		int32 Equals = 0;
		if (!Line.FindChar(u'=', Equals))
		{
			Complain(First, TEXT("a line is a [Section], a Key=Value or a ;comment"));
			continue;
		}
		if (!Section)
		{
			Complain(First, TEXT("the line belongs to no section"));
			continue;
		}
		// For +Key=1, Equals is 4 and bHasCommand counts as 1, so Mid(1, 3) yields Key. Only the
		// first '=' separates, so a value may contain others.
		const TCHAR Command = Line[0];
		const bool bHasCommand = Command == u'+' || Command == u'-' || Command == u'.' || Command == u'!';
		const FString Key = Line.Mid(bHasCommand, Equals - bHasCommand).TrimStartAndEnd();
		if (Key.IsEmpty())
		{
			Complain(First, TEXT("there is no key before the '='"));
			continue;
		}
		const FName KeyName(*Key);
		const FConfigValue Value(ReadValue(Line.Mid(Equals + 1)));
		switch (Command)
		{
		case u'+': Section->AddUnique(KeyName, Value); break;
		case u'-': Section->RemoveSingle(KeyName, Value); break;
		case u'.': Section->Add(KeyName, Value); break;
		case u'!': Section->Remove(KeyName); break;
		default: Section->Set(KeyName, Value); break;
		}
	}
}

// Writes the difference to Below, or everything if Below is null. Reading the text on top of Below
// restores the values of each key. Keys that match are left out, so they follow later changes of
// the defaults.
void FConfigFile::WriteToString(FString& Text, const FConfigFile* Below) const
{
	static const FConfigSection Nothing;
	TArray<FString> SectionNames;
	GetKeys(SectionNames);
	if (Below)
	{
		// A section that exists only below was removed here, and its keys need lines that clear
		// them.
		for (const auto& Pair : Below->Sections)
		{
			SectionNames.AddUnique(Pair.Key);
		}
	}

	for (const FString& SectionName : SectionNames)
	{
		const FConfigSection* Mine = FindSection(SectionName);
		const FConfigSection* Base = Below ? Below->FindSection(SectionName) : nullptr;
		Mine = Mine ? Mine : &Nothing;
		Base = Base ? Base : &Nothing;

		TArray<FName> Keys = Mine->GetKeys();
		for (const FName Key : Base->GetKeys())
		{
			Keys.AddUnique(Key); // a removed key needs a line that removes it
		}
		FString Lines;
		for (const FName Key : Keys)
		{
			TArray<FConfigValue> Values;
			TArray<FConfigValue> BaseValues;
			Mine->MultiFind(Key, Values);
			Base->MultiFind(Key, BaseValues);
			if (!(Values == BaseValues))
			{
				WriteKey(Lines, Key, Values);
			}
		}
		if (!Lines.IsEmpty())
		{
			Text += TEXT("[") + SectionName + TEXT("]\n") + Lines + TEXT("\n");
		}
	}
}

bool FConfigFile::Write(const FString& Filename, const FConfigFile* Below) const
{
	FString Text;
	WriteToString(Text, Below);
	// Without differences no new file is created. An existing file is still overwritten with the
	// empty text, or its old values would return at the next load.
	if (Text.IsEmpty() && !FPaths::FileExists(Filename))
	{
		return true;
	}
	return FFileHelper::SaveStringToFile(Text, *Filename, FFileHelper::EEncodingOptions::ForceUTF8WithoutBOM);
}

FConfigSection* FConfigFile::FindOrAddSection(const FString& SectionName) { return &Sections.FindOrAdd(SectionName); }

bool FConfigFile::RemoveSection(const FString& SectionName)
{
	const bool bRemoved = Sections.Remove(SectionName) > 0;
	Dirty |= bRemoved;
	return bRemoved;
}

// Value keeps its content if the section or key is missing, so a caller can preset a default.
// FNAME_Find looks the key up without adding a name to the global table.
bool FConfigFile::GetString(const TCHAR* Section, const TCHAR* Key, FString& Value) const
{
	const FConfigSection* Found = FindSection(Section);
	const FConfigValue* Entry = Found ? Found->Find(FName(Key, FNAME_Find)) : nullptr;
	if (Entry)
	{
		Value = Entry->GetValue();
	}
	return Entry != nullptr;
}

namespace
{
	// True means that the key exists, not that its text is a valid T. A missing key leaves Value
	// as it was.
	template<typename T> bool GetAs(const FConfigFile& File, const TCHAR* Section, const TCHAR* Key, T& Value)
	{
		FString Text;
		if (!File.GetString(Section, Key, Text))
		{
			return false;
		}
		LexFromString(Value, *Text);
		return true;
	}
}

bool FConfigFile::GetInt(const TCHAR* Section, const TCHAR* Key, int32& Value) const { return GetAs(*this, Section, Key, Value); }
bool FConfigFile::GetInt64(const TCHAR* Section, const TCHAR* Key, int64& Value) const { return GetAs(*this, Section, Key, Value); }
bool FConfigFile::GetFloat(const TCHAR* Section, const TCHAR* Key, float& Value) const { return GetAs(*this, Section, Key, Value); }
bool FConfigFile::GetBool(const TCHAR* Section, const TCHAR* Key, bool& Value) const { return GetAs(*this, Section, Key, Value); }

int32 FConfigFile::GetArray(const TCHAR* Section, const TCHAR* Key, TArray<FString>& Value) const
{
	Value.Reset();
	if (const FConfigSection* Found = FindSection(Section))
	{
		TArray<FConfigValue> Values;
		Found->MultiFind(FName(Key, FNAME_Find), Values);
		for (const FConfigValue& Entry : Values)
		{
			Value.Add(Entry.GetValue());
		}
	}
	return Value.Num();
}

void FConfigFile::SetArray(const TCHAR* Section, const TCHAR* Key, const TArray<FString>& Value)
{
	TArray<FString> Old;
	GetArray(Section, Key, Old);
	// Equal arrays leave Dirty alone, which avoids a needless write. Equals respects case here, so
	// a change of case counts as a change.
	bool bIsSame = Old.Num() == Value.Num();
	for (int32 Index = 0; bIsSame && Index < Value.Num(); ++Index)
	{
		bIsSame = Old[Index].Equals(Value[Index]);
	}
	if (!bIsSame)
	{
		FindOrAddSection(Section)->SetArray(FName(Key), Value);
		Dirty = true;
	}
}

void FConfigFile::SetString(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value)
{
	const FName KeyName(Key);
	FConfigSection* Found = FindOrAddSection(Section);
	TArray<FConfigValue> Old;
	Found->MultiFind(KeyName, Old);
	// A key with several values does not count as equal, because Set still has to reduce it to
	// one.
	if (Old.Num() != 1 || !(Old[0] == FConfigValue(Value)))
	{
		Found->Set(KeyName, Value);
		Dirty = true;
	}
}

void FConfigFile::SetFloat(const TCHAR* Section, const TCHAR* Key, float Value) { SetString(Section, Key, *FString::SanitizeFloat(Value)); }
void FConfigFile::SetBool(const TCHAR* Section, const TCHAR* Key, bool Value) { SetString(Section, Key, Value ? TEXT("True") : TEXT("False")); }

// Cache

struct FConfigCacheIni::FBranch
{
	FConfigFile Defaults; // the values without those of the saved file
	FConfigFile Current;
	FString SavedPath;
};

namespace
{
	// Accepts a bare word such as Engine, for which FindBranch loads layers of defaults. A slash,
	// backslash or dot rules a name out, so Engine.ini fails.
	bool IsKnownName(const FString& Filename)
	{
		int32 Ignored = 0;
		return !Filename.IsEmpty() && !Filename.FindChar(u'/', Ignored) && !Filename.FindChar(u'\\', Ignored) && !Filename.FindChar(u'.', Ignored);
	}

	/** Adds all .ini files of a folder in the order of their names. Each area of the game keeps its defaults in a file there. */
	void CombineFolder(FConfigFile& File, const FString& Folder)
	{
		TArray<FString> FileNames;
		IFileManager::Get().FindFiles(FileNames, *Folder, TEXT("ini"));
		// The order decides which file wins, so it must not depend on how the files are found.
		FileNames.Sort();
		for (const FString& FileName : FileNames)
		{
			File.Combine(Folder / FileName);
		}
	}

	/** Returns the short name of a file: "Engine" for "Engine", for "Engine.ini" and for the path of its saved file. */
	FString GetBranchName(const FString& Filename)
	{
		const FString Base = FPaths::GetBaseFilename(Filename);
		// These spellings must lead to one branch, or changes made through one would be missed
		// through another. A path such as Other/Engine.ini matches no test and gets its own
		// branch.
		if (IsKnownName(Filename) || Filename == Base + TEXT(".ini") || Filename == FConfigCacheIni::GetDestIniFilename(Base))
		{
			return Base;
		}
		return Filename;
	}
}

// Both are defined here because destroying Branches needs the complete FBranch.
FConfigCacheIni::FConfigCacheIni() = default;
FConfigCacheIni::~FConfigCacheIni() = default;

void FConfigCacheIni::InitializeConfigSystem()
{
	{
		FScopeLock Guard(&GConfig->Lock);
		GConfig->Branches.Empty();
	}
	// The lock is released by now, so the handlers run without it. Their first access to a file
	// loads it anew.
	FCoreDelegates::ConfigReadyForUse.Broadcast();
}

FString FConfigCacheIni::GetCustomConfigString()
{
	FString Custom;
	FParse::Value(FCommandLine::Get(), TEXT("CustomConfig="), Custom);
	return Custom;
}

FString FConfigCacheIni::GetDestIniFilename(const FString& Filename)
{
	return IsKnownName(Filename) ? FPaths::GeneratedConfigDir() + TEXT("LinuxServer/") + Filename + TEXT(".ini") : Filename;
}

// Loads the branch on first use; the callers hold Lock. A known name yields a branch even if none
// of its files exist. A path whose file cannot be loaded yields null unless bCreate is set.
FConfigCacheIni::FBranch* FConfigCacheIni::FindBranch(const FString& Filename, bool bCreate)
{
	const FString Name = GetBranchName(Filename);
	if (const TUniquePtr<FBranch>* Found = Branches.Find(Name))
	{
		return Found->Get();
	}

	TUniquePtr<FBranch> Branch = MakeUnique<FBranch>();
	Branch->SavedPath = GetDestIniFilename(Name);
	Branch->Current.Name = FName(*Name);
	if (IsKnownName(Name))
	{
		// Each layer overrides the one before it. The saved file is applied to Current alone, so
		// that Defaults stays the reference for the difference that Flush writes.
		Branch->Defaults.Combine(FPaths::EngineConfigDir() + TEXT("Base") + Name + TEXT(".ini"));
		Branch->Defaults.Combine(FPaths::ProjectConfigDir() + TEXT("Default") + Name + TEXT(".ini"));
		CombineFolder(Branch->Defaults, FPaths::ProjectConfigDir() + Name);
		const FString Custom = FPaths::MakeValidFileName(GetCustomConfigString());
		if (!Custom.IsEmpty())
		{
			Branch->Defaults.Combine(FPaths::ProjectConfigDir() + TEXT("Custom/") + Custom + TEXT("/Default") + Name + TEXT(".ini"));
		}
		// Copying Defaults also overwrites the name, so it is put back.
		const FName KeptName = Branch->Current.Name;
		Branch->Current = Branch->Defaults;
		Branch->Current.Name = KeptName;
		Branch->Current.Combine(Branch->SavedPath);
	}
	else if (!Branch->Current.Combine(Name) && !bCreate)
	{
		return nullptr;
	}
	// The branch lives on the heap, so its address stays the same while the map grows.
	return Branches.Add(Name, MoveTemp(Branch)).Get();
}

// The lock ends with the call and does not guard later use of the pointer, which stays valid until
// Flush with bRead or InitializeConfigSystem drops the branch.
FConfigFile* FConfigCacheIni::FindConfigFile(const FString& Filename)
{
	FScopeLock Guard(&Lock);
	FBranch* Branch = FindBranch(Filename);
	return Branch ? &Branch->Current : nullptr;
}

bool FConfigCacheIni::GetString(const TCHAR* Section, const TCHAR* Key, FString& Value, const FString& Filename)
{
	// FindConfigFile takes the same lock again, so it must be recursive. Holding it here keeps the
	// branch from being dropped between the search and the read.
	FScopeLock Guard(&Lock);
	const FConfigFile* File = FindConfigFile(Filename);
	return File && File->GetString(Section, Key, Value);
}

FString FConfigCacheIni::GetStr(const TCHAR* Section, const TCHAR* Key, const FString& Filename)
{
	FString Value;
	GetString(Section, Key, Value, Filename);
	return Value;
}

bool FConfigCacheIni::GetInt(const TCHAR* Section, const TCHAR* Key, int32& Value, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	const FConfigFile* File = FindConfigFile(Filename);
	return File && File->GetInt(Section, Key, Value);
}

bool FConfigCacheIni::GetInt64(const TCHAR* Section, const TCHAR* Key, int64& Value, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	const FConfigFile* File = FindConfigFile(Filename);
	return File && File->GetInt64(Section, Key, Value);
}

bool FConfigCacheIni::GetFloat(const TCHAR* Section, const TCHAR* Key, float& Value, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	const FConfigFile* File = FindConfigFile(Filename);
	return File && File->GetFloat(Section, Key, Value);
}

bool FConfigCacheIni::GetBool(const TCHAR* Section, const TCHAR* Key, bool& Value, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	const FConfigFile* File = FindConfigFile(Filename);
	return File && File->GetBool(Section, Key, Value);
}

int32 FConfigCacheIni::GetArray(const TCHAR* Section, const TCHAR* Key, TArray<FString>& Out, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	Out.Reset();
	const FConfigFile* File = FindConfigFile(Filename);
	return File ? File->GetArray(Section, Key, Out) : 0;
}

void FConfigCacheIni::SetString(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	FindBranch(Filename, true)->Current.SetString(Section, Key, Value);
}

void FConfigCacheIni::SetInt(const TCHAR* Section, const TCHAR* Key, int32 Value, const FString& Filename)
{
	SetString(Section, Key, *LexToString(Value), Filename);
}
void FConfigCacheIni::SetFloat(const TCHAR* Section, const TCHAR* Key, float Value, const FString& Filename)
{
	SetString(Section, Key, *FString::SanitizeFloat(Value), Filename);
}
void FConfigCacheIni::SetBool(const TCHAR* Section, const TCHAR* Key, bool Value, const FString& Filename)
{
	SetString(Section, Key, Value ? TEXT("True") : TEXT("False"), Filename);
}

void FConfigCacheIni::SetArray(const TCHAR* Section, const TCHAR* Key, const TArray<FString>& Value, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	FindBranch(Filename, true)->Current.SetArray(Section, Key, Value);
}

// If the key comes from the defaults, the next flush writes a ClearArray line for it; without that
// line the default would come back on loading.
bool FConfigCacheIni::RemoveKey(const TCHAR* Section, const TCHAR* Key, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	FConfigFile* File = FindConfigFile(Filename);
	FConfigSection* Found = File ? File->FindSection(Section) : nullptr;
	if (!Found || Found->Remove(FName(Key, FNAME_Find)) == 0)
	{
		return false;
	}
	File->Dirty = true;
	return true;
}

bool FConfigCacheIni::EmptySection(const TCHAR* Section, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	FConfigFile* File = FindConfigFile(Filename);
	return File && File->RemoveSection(Section);
}

// Visits a copy after the lock is released, so the visitor may call the cache and does not block
// other threads. False means that the section does not exist.
bool FConfigCacheIni::ForEachEntry(TFunctionRef<void(const TCHAR* Key, const TCHAR* Value)> Visitor, const TCHAR* Section, const FString& Filename)
{
	FConfigSection Copy; // the visitor may change the section while it runs
	{
		FScopeLock Guard(&Lock);
		const FConfigSection* Found = GetSection(Section, false, Filename);
		if (!Found)
		{
			return false;
		}
		Copy = *Found;
	}
	for (const FConfigSection::FEntry& Entry : Copy)
	{
		Visitor(*Entry.Key.ToString(), *Entry.Value.GetValue());
	}
	return true;
}

bool FConfigCacheIni::GetSection(const TCHAR* Section, TArray<FString>& Result, const FString& Filename)
{
	Result.Reset();
	return ForEachEntry([&Result](const TCHAR* Key, const TCHAR* Value) { Result.Add(FString(Key) + TEXT("=") + Value); }, Section, Filename);
}

const FConfigSection* FConfigCacheIni::GetSection(const TCHAR* Section, bool Force, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	FBranch* Branch = FindBranch(Filename, Force);
	return !Branch ? nullptr : Force ? Branch->Current.FindOrAddSection(Section) : Branch->Current.FindSection(Section);
}

// Writes the dirty files, of one branch or, if Filename is empty, of all loaded ones. With bRead
// the branch is then dropped, so the next access loads it anew and earlier pointers into it become
// invalid. False means that a write failed.
bool FConfigCacheIni::Flush(bool bRead, const FString& Filename)
{
	FScopeLock Guard(&Lock);
	// The names are copied, because the loop removes entries from Branches.
	TArray<FString> Names;
	if (Filename.IsEmpty())
	{
		Branches.GetKeys(Names);
	}
	else
	{
		Names.Add(GetBranchName(Filename));
	}

	bool bAllWritten = true;
	for (const FString& Name : Names)
	{
		TUniquePtr<FBranch>* Found = Branches.Find(Name);
		if (!Found)
		{
			continue;
		}
		FConfigFile& File = (*Found)->Current;
		if (File.Dirty && !File.NoSave && !bAreFileOperationsDisabled)
		{
			if (File.Write((*Found)->SavedPath, &(*Found)->Defaults))
			{
				File.Dirty = false;
			}
			else
			{
				UE_LOG(LogConfig, Error, TEXT("The configuration file %s cannot be written"), *(*Found)->SavedPath);
				bAllWritten = false;
				continue; // the changed values stay in memory
			}
		}
		if (bRead)
		{
			Branches.Remove(Name);
		}
	}
	return bAllWritten;
}

void FConfigCacheIni::LoadConsoleVariablesFromINI()
{
	UE::ConfigUtilities::ApplyCVarSettingsFromIni(TEXT("SystemSettings"), *GEngineIni, ECVF_SetBySystemSettingsIni);
	UE::ConfigUtilities::ApplyCVarSettingsFromIni(TEXT("ConsoleVariables"), *GEngineIni, ECVF_SetByConsoleVariablesIni);

	FString Assignments;
	// The last argument lets the value run past commas, so dpcvars=A=1,B=2 arrives whole and is
	// split into A=1 and B=2. An item without '=' is skipped.
	if (FParse::Value(FCommandLine::Get(), TEXT("dpcvars="), Assignments, false))
	{
		TArray<FString> Each;
		Assignments.TrimQuotes().ParseIntoArray(Each, TEXT(","));
		for (const FString& Assignment : Each)
		{
			FString Name;
			FString Value;
			if (Assignment.Split(TEXT("="), &Name, &Value))
			{
				IConsoleManager::Get().SetOrRemember(*Name.TrimStartAndEnd(), *Value.TrimStartAndEnd(), ECVF_SetByCommandline);
			}
		}
	}
}

// The words match in any case. Other text returns as the same pointer, so the result must not
// outlive Value.
const TCHAR* UE::ConfigUtilities::ConvertValueFromHumanFriendlyValue(const TCHAR* Value)
{
	const auto IsOneOf = [Value](std::initializer_list<const TCHAR*> Words)
	{ return std::any_of(Words.begin(), Words.end(), [Value](const TCHAR* Word) { return FCString::Stricmp(Value, Word) == 0; }); };
	return IsOneOf({ TEXT("True"), TEXT("Yes"), TEXT("On") }) ? TEXT("1") : IsOneOf({ TEXT("False"), TEXT("No"), TEXT("Off") }) ? TEXT("0") : Value;
}

void UE::ConfigUtilities::ForEachCVarInSectionFromIni(const TCHAR* InSectionName, const TCHAR* InIniBaseName,
	TFunction<void(IConsoleVariable* CVar, const FString& KeyString, const FString& ValueString)> InEvaluationFunction)
{
	GConfig->ForEachEntry(
		[&InEvaluationFunction](const TCHAR* Key, const TCHAR* Value)
		{
			if (IConsoleVariable* Variable = IConsoleManager::Get().FindConsoleVariable(Key))
			{
				InEvaluationFunction(Variable, Key, ConvertValueFromHumanFriendlyValue(Value));
			}
		},
		InSectionName, InIniBaseName);
}

void UE::ConfigUtilities::ApplyCVarSettingsFromIni(const TCHAR* InSectionBaseName, const TCHAR* InIniFilename, uint32 SetBy, bool bAllowCheating)
{
	GConfig->ForEachEntry(
		[SetBy, bAllowCheating](const TCHAR* Key, const TCHAR* Value)
		{
			IConsoleManager& Console = IConsoleManager::Get();
			const IConsoleVariable* Variable = Console.FindConsoleVariable(Key);
			// A registered cheat variable is skipped unless bAllowCheating is set. A name without
			// a variable has no flags to test and is passed on.
			if (bAllowCheating || !Variable || !Variable->TestFlags(ECVF_Cheat))
			{
				Console.SetOrRemember(Key, Value, EConsoleVariableFlags(SetBy));
			}
		},
		InSectionBaseName, InIniFilename);
}
