/*
 * Holds the state that archives have in common and the default encodings built on Serialize. An
 * archive and the proxies around it form a linked list that starts at the innermost state, and
 * errors and the engine version are set along that whole list. Custom versions live in a container
 * that is created when first needed; until it is complete, the registered versions fill its gaps
 * while loading. Failures are reported through the error flag, so callers must check IsError.
 */
#include "Serialization/Archive.h"

#include "CoreGlobals.h"
#include "Internationalization/Text.h"
#include "Serialization/CustomVersion.h"

FArchiveState::FArchiveState() { FArchiveState::Reset(); }

// The copy deletes the old CustomVersions, so that pointer must already be null at this point.
FArchiveState::FArchiveState(const FArchiveState& Other) { CopyTrivialFArchiveStatusMembers(Other); }

FArchiveState& FArchiveState::operator=(const FArchiveState& Other)
{
	if (this != &Other)
	{
		CopyTrivialFArchiveStatusMembers(Other);
	}
	return *this;
}

FArchiveState::~FArchiveState() { delete CustomVersions; }

// NextProxy is left alone, so an archive that is reset stays linked to its proxies.
void FArchiveState::Reset()
{
	ArIsLoading = false;
	ArIsSaving = false;
	ArIsTransacting = false;
	ArIsTextFormat = false;
	ArWantBinaryPropertySerialization = false;
	ArForceUnicode = false;
	ArIsPersistent = false;
	ArForceByteSwapping = false;
	ArIsSaveGame = false;
	ArIsNetArchive = false;
	ArIgnoreArchetypeRef = false;
	ArNoDelta = false;
	ArNoIntraPropertyDelta = false;
	ArIgnoreOuterRef = false;
	ArIgnoreClassRef = false;
	ArAllowLazyLoading = false;
	ArIsObjectReferenceCollector = false;
	ArIsModifyingWeakAndStrongReferences = false;
	ArIsCountingMemory = false;
	ArShouldSkipBulkData = false;
	ArMaxSerializeSize = 0;
	ArSerializingDefaults = 0;
	ArPortFlags = 0;
	ArIsError = false;
	ArIsCriticalError = false;
	ArUEVer = GPackageFileUEVersion;
	ArLicenseeUEVer = GPackageFileLicenseeUEVersion;
	SerializedProperty = nullptr;
	FArchiveState::ResetCustomVersions();
}

// The custom versions are copied too, so both states own a container of their own. NextProxy is
// not copied, because the place in the list belongs to the object.
void FArchiveState::CopyTrivialFArchiveStatusMembers(const FArchiveState& Other)
{
	ArIsLoading = Other.ArIsLoading;
	ArIsSaving = Other.ArIsSaving;
	ArIsTransacting = Other.ArIsTransacting;
	ArIsTextFormat = Other.ArIsTextFormat;
	ArWantBinaryPropertySerialization = Other.ArWantBinaryPropertySerialization;
	ArForceUnicode = Other.ArForceUnicode;
	ArIsPersistent = Other.ArIsPersistent;
	ArForceByteSwapping = Other.ArForceByteSwapping;
	ArIsSaveGame = Other.ArIsSaveGame;
	ArIsNetArchive = Other.ArIsNetArchive;
	ArIgnoreArchetypeRef = Other.ArIgnoreArchetypeRef;
	ArNoDelta = Other.ArNoDelta;
	ArNoIntraPropertyDelta = Other.ArNoIntraPropertyDelta;
	ArIgnoreOuterRef = Other.ArIgnoreOuterRef;
	ArIgnoreClassRef = Other.ArIgnoreClassRef;
	ArAllowLazyLoading = Other.ArAllowLazyLoading;
	ArIsObjectReferenceCollector = Other.ArIsObjectReferenceCollector;
	ArIsModifyingWeakAndStrongReferences = Other.ArIsModifyingWeakAndStrongReferences;
	ArIsCountingMemory = Other.ArIsCountingMemory;
	ArShouldSkipBulkData = Other.ArShouldSkipBulkData;
	ArMaxSerializeSize = Other.ArMaxSerializeSize;
	ArSerializingDefaults = Other.ArSerializingDefaults;
	ArPortFlags = Other.ArPortFlags;
	ArIsError = Other.ArIsError;
	ArIsCriticalError = Other.ArIsCriticalError;
	ArUEVer = Other.ArUEVer;
	ArLicenseeUEVer = Other.ArLicenseeUEVer;
	SerializedProperty = Other.SerializedProperty;

	// The copy is made before the old container is deleted, which keeps this correct even if Other
	// is this object.
	FCustomVersionContainer* Copy = Other.CustomVersions ? new FCustomVersionContainer(*Other.CustomVersions) : nullptr;
	delete CustomVersions;
	CustomVersions = Copy;
	bVersionsAreComplete = Other.bVersionsAreComplete;
}

FString FArchiveState::GetArchiveName() const { return TEXT("FArchive"); }

template<typename FunctionType> void FArchiveState::ForEachState(FunctionType Function)
{
	// Starting from the innermost state reaches the whole list, whichever proxy received the call.
	FArchiveState& Innermost = GetInnermostState();
	Function(Innermost);
	for (FArchiveState* Proxy = Innermost.NextProxy; Proxy; Proxy = Proxy->NextProxy)
	{
		Function(*Proxy);
	}
}

void FArchiveState::LinkProxy(FArchiveState& Inner, FArchiveState& Proxy)
{
	// The new proxy goes directly behind Inner. If the list is Inner, A, then linking B gives
	// Inner, B, A.
	Proxy.NextProxy = Inner.NextProxy;
	Inner.NextProxy = &Proxy;
}

// Searches for the predecessor, so proxies may be destroyed in an order other than that of their
// creation. A proxy that is not in the list changes nothing.
void FArchiveState::UnlinkProxy(FArchiveState& Inner, FArchiveState& Proxy)
{
	for (FArchiveState* Previous = &Inner; Previous; Previous = Previous->NextProxy)
	{
		if (Previous->NextProxy == &Proxy)
		{
			Previous->NextProxy = Proxy.NextProxy;
			Proxy.NextProxy = nullptr;
			return;
		}
	}
}

void FArchiveState::SetError()
{
	ForEachState([](FArchiveState& State) { State.ArIsError = true; });
}

void FArchiveState::ClearError()
{
	// This clears the critical flag as well, although SetError does not set it.
	ForEachState([](FArchiveState& State) { State.ArIsError = State.ArIsCriticalError = false; });
}

void FArchiveState::SetUEVer(FPackageFileVersion Version)
{
	ForEachState([Version](FArchiveState& State) { State.ArUEVer = Version; });
}

FCustomVersionContainer& FArchiveState::MakeCustomVersions() const
{
	if (!CustomVersions)
	{
		CustomVersions = new FCustomVersionContainer();
	}
	return *CustomVersions;
}

void FArchiveState::UsingCustomVersion(const FGuid& Key)
{
	// Applies when not loading: the registered version is recorded once, and a version that was
	// set before stays. While loading, the versions come from the data or from CustomVer.
	if (!IsLoading() && !MakeCustomVersions().GetVersion(Key))
	{
		MakeCustomVersions().SetVersionUsingRegistry(Key);
	}
}

int32 FArchiveState::CustomVer(const FGuid& Key) const
{
	if (CustomVersions)
	{
		if (const FCustomVersion* Found = CustomVersions->GetVersion(Key))
		{
			return Found->Version;
		}
	}
	FCustomVersion Registered;
	// In a complete set a missing key means that the data has no such version. Falling back to the
	// registered version would make old data look current.
	if (bVersionsAreComplete || !FCurrentCustomVersions::Find(Key, Registered))
	{
		return INDEX_NONE;
	}
	if (IsLoading())
	{
		MakeCustomVersions().SetVersion(Key, Registered.Version, Registered.FriendlyName); // stored, so that the next call needs no lock
	}
	return Registered.Version;
}

void FArchiveState::SetCustomVersion(const FGuid& Key, int32 Version, FName FriendlyName) { MakeCustomVersions().SetVersion(Key, Version, FriendlyName); }

void FArchiveState::SetCustomVersions(const FCustomVersionContainer& Versions)
{
	MakeCustomVersions() = Versions;
	// From now on CustomVer reports INDEX_NONE for keys that are not in Versions.
	bVersionsAreComplete = true;
}

void FArchiveState::ResetCustomVersions()
{
	delete CustomVersions;
	CustomVersions = nullptr;
	bVersionsAreComplete = false;
}

const FCustomVersionContainer& FArchiveState::GetCustomVersions() const
{
	FCustomVersionContainer& Versions = MakeCustomVersions();
	// Fills the gaps with the registered versions, which are what CustomVer would have answered.
	// Entries that exist are kept, and the flag makes this happen once.
	if (IsLoading() && !bVersionsAreComplete)
	{
		// The copy must be a named variable, so that the container lives as long as the loop over
		// its versions.
		const FCustomVersionContainer All = FCurrentCustomVersions::GetAll();
		for (const FCustomVersion& Registered : All.GetAllVersions())
		{
			if (!Versions.GetVersion(Registered.Key))
			{
				Versions.SetVersion(Registered.Key, Registered.Version, Registered.FriendlyName);
			}
		}
		bVersionsAreComplete = true;
	}
	return Versions;
}

namespace
{
	// The default for types that a plain archive cannot store. It leaves the value as it is and
	// logs the first error, so one bad archive does not fill the log.
	FArchive& Refuse(FArchive& Ar, const TCHAR* Kind)
	{
		if (!Ar.IsError())
		{
			UE_LOG(LogSerialization, Error, TEXT("%s cannot store %s"), *Ar.GetArchiveName(), Kind);
			Ar.SetError();
		}
		return Ar;
	}
}

FArchive& FArchive::operator<<(FName& Value) { return Refuse(*this, TEXT("names")); }
FArchive& FArchive::operator<<(FText& Value)
{
	FText::SerializeText(*this, Value);
	return *this;
}
FArchive& FArchive::operator<<(UObject*& Value) { return Refuse(*this, TEXT("objects")); }
FArchive& FArchive::operator<<(FField*& Value) { return Refuse(*this, TEXT("fields")); }
FArchive& FArchive::operator<<(FLazyObjectPtr& Value) { return Refuse(*this, TEXT("lazy object pointers")); }
FArchive& FArchive::operator<<(FObjectPtr& Value) { return Refuse(*this, TEXT("object pointers")); }
FArchive& FArchive::operator<<(FSoftObjectPtr& Value) { return Refuse(*this, TEXT("soft object pointers")); }
FArchive& FArchive::operator<<(FSoftObjectPath& Value) { return Refuse(*this, TEXT("soft object paths")); }
FArchive& FArchive::operator<<(FWeakObjectPtr& Value) { return Refuse(*this, TEXT("weak object pointers")); }

void FArchive::SerializeBits(void* Bits, int64 LengthBits)
{
	Serialize(Bits, (LengthBits + 7) / 8);
	if (IsLoading() && (LengthBits % 8) != 0)
	{
		// Clears the bits beyond the length. For 13 bits two bytes are read, and the mask 0x1f
		// keeps the lower five bits of the second.
		static_cast<uint8*>(Bits)[LengthBits / 8] &= (1 << (LengthBits & 7)) - 1;
	}
}

void FArchive::SerializeInt(uint32& Value, uint32 Max)
{
	// The value takes four bytes whatever Max is. Max serves to reject loaded values, which then
	// become 0.
	ByteOrderSerialize(&Value, sizeof(Value));
	if (IsLoading() && Value >= Max)
	{
		SetError();
		Value = 0;
	}
}

namespace
{
	// Each byte holds seven bits of the value, the lowest first. The lowest bit of the byte tells whether another byte follows.
	template<typename T> void SerializePacked(FArchive& Ar, T& Value)
	{
		// Rounds up to whole groups of seven bits, which gives 5 bytes for 32 bits and 10 bytes
		// for 64.
		constexpr int32 MaxBytes = (sizeof(T) * 8 + 6) / 7;
		uint8 Bytes[MaxBytes];

		if (!Ar.IsLoading())
		{
			int32 Num = 0;
			T Rest = Value;
			do
			{
				const uint8 Low = Rest & 0x7f;
				Rest >>= 7;
				// The value 300 is 2 * 128 + 44. Its first byte is 44 * 2 + 1 = 89, and its second
				// is 2 * 2 + 0 = 4.
				Bytes[Num++] = uint8((Low << 1) | (Rest != 0));
			} while (Rest != 0);
			Ar.Serialize(Bytes, Num);
			return;
		}

		Value = 0;
		for (int32 Index = 0; Index < MaxBytes; ++Index)
		{
			uint8 Byte = 0;
			Ar << Byte;
			const T Part = T(Byte >> 1);
			const int32 Shift = Index * 7;
			// Shifting there and back shows whether bits were lost. The fifth byte of a 32-bit
			// value is shifted by 28, so its part may be at most 15.
			if (Ar.IsError() || T(Part << Shift) >> Shift != Part)
			{
				break; // the data has ended, or the value is too large
			}
			Value |= T(Part << Shift);
			if (!(Byte & 1))
			{
				return;
			}
		}
		// This is also reached if the last possible byte still announces another one.
		Value = 0;
		Ar.SetError();
	}
}

void FArchive::SerializeIntPacked(uint32& Value) { SerializePacked(*this, Value); }

void FArchive::SerializeIntPacked64(uint64& Value) { SerializePacked(*this, Value); }

void FArchive::SerializeBool(bool& Value)
{
	// A bool is stored as four bytes.
	uint32 Stored = Value ? 1 : 0;
	ByteOrderSerialize(&Stored, sizeof(Stored));
	if (IsLoading())
	{
		if (Stored > 1)
		{
			UE_LOG(LogSerialization, Error, TEXT("%s contains %u instead of a bool"), *GetArchiveName(), Stored);
			SetError();
		}
		// A number above 1 still loads as true, but the archive then has an error.
		Value = Stored != 0;
	}
}

// Call this before making room for a loaded number of elements, so that a damaged count cannot
// cause a huge allocation.
bool FArchive::CheckCount(int64 Num, int64 MinBytesEach)
{
	if (!IsLoading())
	{
		return !IsError();
	}
	if (Num >= 0 && !IsError())
	{
		const int64 Total = TotalSize();
		// Dividing avoids the overflow that Num * MinBytesEach could have. With 8000 bytes left
		// and 16 per element, at most 500 elements are accepted. An archive of unknown size
		// accepts a count that is not negative.
		if (Total == INDEX_NONE || MinBytesEach <= 0 || Num <= (Total - Tell()) / MinBytesEach)
		{
			return true;
		}
	}
	SetError();
	return false;
}

void FArchive::ByteSwap(void* V, int32 Length)
{
	uint8* Bytes = static_cast<uint8*>(V);
	// Swaps from both ends towards the middle, so 1 2 3 4 becomes 4 3 2 1. The middle byte of an
	// odd length stays in place.
	for (int32 Low = 0, High = Length - 1; Low < High; ++Low, --High)
	{
		const uint8 Kept = Bytes[Low];
		Bytes[Low] = Bytes[High];
		Bytes[High] = Kept;
	}
}

FArchive& FArchive::SerializeByteOrderSwapped(void* V, int32 Length)
{
	if (IsLoading())
	{
		Serialize(V, Length);
		ByteSwap(V, Length);
	}
	else
	{
		ByteSwap(V, Length); // restores the caller's value after it was written
		Serialize(V, Length);
		ByteSwap(V, Length);
	}
	return *this;
}

FArchive& operator<<(FArchive& Ar, FPackageFileVersion& Version) { return Ar << Version.FileVersionUE4 << Version.FileVersionUE5; }
