#pragma once

#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"
#include "UObject/TopLevelAssetPath.h"

class FArchive;
class FOutputDevice;
class UClass;
class UObject;
struct FPropertyTag;

/** Path of an object that may not be loaded: "/Game/Map.Map:PersistentLevel.Actor_1". */
struct COREUOBJECT_API FSoftObjectPath
{
	FSoftObjectPath() = default;
	FSoftObjectPath(TYPE_OF_NULLPTR) {}
	FSoftObjectPath(const FString& Path) { SetPath(Path); }
	explicit FSoftObjectPath(FStringView Path) { SetPath(Path); }
	explicit FSoftObjectPath(const TCHAR* Path) { SetPath(FStringView(Path)); }
	explicit FSoftObjectPath(FName Path) { SetPath(Path.ToString()); }
	FSoftObjectPath(const FTopLevelAssetPath& InAssetPath, const FString& InSubPathString = FString())
		: AssetPath(InAssetPath)
		, SubPathString(InSubPathString)
	{}
	FSoftObjectPath(const UObject* InObject);

	FString ToString() const;
	void ToString(FString& Out) const { Out = ToString(); }
	void AppendString(FString& Out) const;
	FTopLevelAssetPath GetAssetPath() const { return AssetPath; }
	FName GetAssetFName() const { return AssetPath.GetAssetName(); }
	FString GetAssetName() const { return AssetPath.IsNull() ? FString() : AssetPath.GetAssetName().ToString(); }
	FName GetLongPackageFName() const { return AssetPath.GetPackageName(); }
	FString GetLongPackageName() const { return AssetPath.IsNull() ? FString() : AssetPath.GetPackageName().ToString(); }
	const FString& GetSubPathString() const { return SubPathString; }

	/** Sets the path; also accepts "Class'/Path'". A text that is not a path gives the null path. */
	void SetPath(FStringView Path);
	void SetPath(const FString& Path) { SetPath(FStringView(Path)); }
	void Reset()
	{
		AssetPath.Reset();
		SubPathString.Reset();
	}

	/** Returns the object if it is in memory, otherwise null. */
	UObject* ResolveObject() const;
	/** Returns the object, loading it if necessary. */
	UObject* TryLoad() const;

	bool IsValid() const { return AssetPath.IsValid(); }
	bool IsNull() const { return AssetPath.IsNull(); }
	bool IsSubobject() const { return IsValid() && !SubPathString.IsEmpty(); }

	bool operator==(const FSoftObjectPath& Other) const
	{
		return AssetPath == Other.AssetPath && SubPathString.Equals(Other.SubPathString, ESearchCase::IgnoreCase);
	}
	bool LexicalLess(const FSoftObjectPath& Other) const { return ToString().Compare(Other.ToString(), ESearchCase::IgnoreCase) < 0; }
	friend uint32 GetTypeHash(const FSoftObjectPath& Path)
	{
		return GetTypeHash(Path.AssetPath) ^ (Path.SubPathString.IsEmpty() ? 0 : GetTypeHash(Path.SubPathString));
	}

	/** Serializes the package, the asset and the sub-path. Archives that store paths in another way do not call this. */
	void SerializePath(FArchive& Ar);

	// The struct operations used when the path is a property. In text form, the path is a single string.
	bool Serialize(FArchive& Ar);
	bool ExportTextItem(FString& ValueStr, const FSoftObjectPath& DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const;
	bool ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText);
	/** Reads a value that was saved as an object reference or as a string. */
	bool SerializeFromMismatchedTag(const FPropertyTag& Tag, FArchive& Ar);

private:
	FTopLevelAssetPath AssetPath;
	FString SubPathString;
};

/** Path of a class. */
struct COREUOBJECT_API FSoftClassPath : public FSoftObjectPath
{
	using FSoftObjectPath::FSoftObjectPath;
	FSoftClassPath() = default;
	explicit FSoftClassPath(const UClass* InClass);

	UClass* ResolveClass() const;
	template<typename T> UClass* TryLoadClass() const { return LoadDerivedClass(T::StaticClass()); }

private:
	UClass* LoadDerivedClass(UClass* Base) const;
};
