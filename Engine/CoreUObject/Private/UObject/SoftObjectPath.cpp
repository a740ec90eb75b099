/*
 * Paths that name an object by text, so that it can be referred to before it is loaded. SetPath
 * splits a text into package, asset and subobject path, and AppendString joins them again; the
 * import, loading and conversion functions go through this pair. Resolving searches the objects in
 * memory, while the Load functions may also read from disk. FSoftObjectPtr adds a weak pointer as
 * a cache over such a path.
 */
#include "UObject/SoftObjectPath.h"

#include "Misc/OutputDevice.h"
#include "Serialization/Archive.h"
#include "UObject/Class.h"
#include "UObject/Package.h"
#include "UObject/PropertyPortFlags.h"
#include "UObject/PropertyTag.h"
#include "UObject/PropertyText.h"
#include "UObject/SoftObjectPtr.h"

// ---------------------------------------------------------------------------------------------------------------------
// FTopLevelAssetPath

bool FTopLevelAssetPath::TrySetPath(FName InPackageName, FName InAssetName)
{
	// Both names are stored even if the result is false.
	PackageName = InPackageName;
	AssetName = InAssetName;
	return IsValid();
}

bool FTopLevelAssetPath::TrySetPath(const UObject* InObject)
{
	// Accepts a package, whose asset name stays None, or an object directly inside one. Anything
	// nested deeper leaves the path empty and returns false.
	Reset();
	if (InObject && InObject->GetClass() == UPackage::StaticClass())
	{
		PackageName = InObject->GetFName();
	}
	else if (InObject && InObject->GetOuter() && InObject->GetOuter()->GetClass() == UPackage::StaticClass())
	{
		PackageName = InObject->GetOuter()->GetFName();
		AssetName = InObject->GetFName();
	}
	return IsValid();
}

bool FTopLevelAssetPath::TrySetPath(const FString& Path)
{
	// A path to a subobject is refused rather than shortened to its asset.
	const FSoftObjectPath Whole(Path);
	*this = Whole.IsSubobject() ? FTopLevelAssetPath() : Whole.GetAssetPath();
	return IsValid();
}

FString FTopLevelAssetPath::ToString() const
{
	FString Result;
	AppendString(Result);
	return Result;
}

void FTopLevelAssetPath::AppendString(FString& Out) const
{
	// Without a package nothing is written, even if there is an asset name.
	if (!PackageName.IsNone())
	{
		PackageName.AppendString(Out);
		if (!AssetName.IsNone())
		{
			Out += TEXT('.');
			AssetName.AppendString(Out);
		}
	}
}

int32 FTopLevelAssetPath::Compare(const FTopLevelAssetPath& Other) const
{
	const int32 Packages = PackageName.Compare(Other.PackageName);
	return Packages != 0 ? Packages : AssetName.Compare(Other.AssetName);
}

FArchive& operator<<(FArchive& Ar, FTopLevelAssetPath& Path) { return Ar << Path.PackageName << Path.AssetName; }

// ---------------------------------------------------------------------------------------------------------------------
// FSoftObjectPath

FSoftObjectPath::FSoftObjectPath(const UObject* InObject)
{
	if (InObject)
	{
		SetPath(InObject->GetPathName());
	}
}

// Splits /Game/Map.Map:Level.Actor into the package /Game/Map, the asset Map and the subobject
// path Level.Actor. The path stays empty if the text has another form.
void FSoftObjectPath::SetPath(FStringView Path)
{
	Reset();
	// "Class'/Path.Object'"
	int32 Quote;
	// Removes a class prefix and its quotes: Class'/A.B' has 11 characters and the first quote at
	// 5, so 4 characters from 6 remain. The last comparison rules out a text whose only quote is
	// the final one.
	if (Path.Len() > 1 && Path[Path.Len() - 1] == TEXT('\'') && Path.FindChar(TEXT('\''), Quote) && Quote < Path.Len() - 1)
	{
		Path = Path.Mid(Quote + 1, Path.Len() - Quote - 2);
	}
	// This also covers the text None, which ExportTextItem writes for an empty path.
	if (Path.Len() < 2 || Path[0] != TEXT('/'))
	{
		return;
	}
	int32 Dot;
	if (!Path.FindChar(TEXT('.'), Dot))
	{
		AssetPath.TrySetPath(FName(Path), FName());
		return;
	}
	const FStringView Inner = Path.Mid(Dot + 1);
	// The asset name ends at a colon or a second dot, so /P.A.B and /P.A:B give the same path.
	// AppendString writes the colon.
	int32 End = 0;
	while (End < Inner.Len() && Inner[End] != TEXT(':') && Inner[End] != TEXT('.'))
	{
		++End;
	}
	AssetPath.TrySetPath(FName(Path.Left(Dot)), FName(Inner.Left(End)));
	SubPathString = FString(Inner.Mid(End + 1));
}

FString FSoftObjectPath::ToString() const
{
	FString Result;
	AppendString(Result);
	return Result;
}

void FSoftObjectPath::AppendString(FString& Out) const
{
	AssetPath.AppendString(Out);
	if (!SubPathString.IsEmpty())
	{
		Out += TEXT(':');
		Out += SubPathString;
	}
}

UObject* FSoftObjectPath::ResolveObject() const { return IsNull() ? nullptr : StaticFindObject(nullptr, nullptr, *ToString()); }

UObject* FSoftObjectPath::TryLoad() const
{
	// Objects in memory are tried first, so a load is requested only for those not found there.
	UObject* Object = ResolveObject();
	if (!Object && !IsNull())
	{
		Object = StaticLoadObject(UObject::StaticClass(), nullptr, *ToString());
	}
	return Object;
}

void FSoftObjectPath::SerializePath(FArchive& Ar)
{
	// Older archives hold package and asset as one name, which SetPath splits. This must come
	// before SubPathString is read, because SetPath overwrites that too.
	if (Ar.IsLoading() && Ar.UEVer() < EUnrealEngineObjectUE5Version::FSOFTOBJECTPATH_REMOVE_ASSET_PATH_FNAMES)
	{
		FName Asset;
		Ar << Asset;
		SetPath(Asset.IsNone() ? FString() : Asset.ToString());
	}
	else
	{
		Ar << AssetPath;
	}
	Ar << SubPathString;
}

bool FSoftObjectPath::Serialize(FArchive& Ar)
{
	Ar << *this;
	return true;
}

bool FSoftObjectPath::ExportTextItem(FString& ValueStr, const FSoftObjectPath& DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	const FString Text = IsNull() ? FString(TEXT("None")) : ToString();
	// A delimited value is quoted, so that characters such as commas or brackets in the path do
	// not end it early. ReadText accepts both forms.
	ValueStr += PortFlags & PPF_Delimited ? FPropertyTextReader::Quote(Text) : Text;
	return true;
}

bool FSoftObjectPath::ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText)
{
	FString Text;
	const TCHAR* End = FPropertyTextReader::ReadText(Buffer, Text);
	// An unclosed quote leaves Buffer and the path as they were.
	if (!End)
	{
		return false;
	}
	Buffer = End;
	SetPath(Text);
	return true;
}

// Converts values saved when the property was a string or an object reference. For other types it
// returns false and has read nothing from the archive.
bool FSoftObjectPath::SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar)
{
	if (Tag.Type == FName(TEXT("StrProperty")))
	{
		FString Text;
		Ar << Text;
		SetPath(Text);
		return true;
	}
	if (Tag.Type == FName(TEXT("ObjectProperty")))
	{
		UObject* Object = nullptr;
		Ar << Object;
		*this = FSoftObjectPath(Object);
		return true;
	}
	return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// FSoftClassPath and FSoftObjectPtr

FSoftClassPath::FSoftClassPath(const UClass* InClass)
	: FSoftObjectPath(static_cast<const UObject*>(InClass))
{}

UClass* FSoftClassPath::ResolveClass() const { return Cast<UClass>(ResolveObject()); }

UClass* FSoftClassPath::LoadDerivedClass(UClass* Base) const { return IsNull() ? nullptr : StaticLoadClass(Base, nullptr, *ToString()); }

// Never loads. The path is searched only if the weak pointer yields nothing, and the result is
// cached for the next call.
UObject* FSoftObjectPtr::Get() const
{
	UObject* Object = WeakPtr.Get();
	if (!Object && !ObjectID.IsNull())
	{
		Object = ObjectID.ResolveObject();
		// An object that is found but no longer valid counts as missing and is not cached.
		Object = ::IsValid(Object) ? Object : nullptr;
		WeakPtr = Object;
	}
	return Object;
}

UObject* FSoftObjectPtr::LoadSynchronous() const
{
	UObject* Object = Get();
	if (!Object && !ObjectID.IsNull())
	{
		Object = ObjectID.TryLoad();
		// If the load fails, the cache stays null and the next call tries again.
		WeakPtr = Object;
	}
	return Object;
}
