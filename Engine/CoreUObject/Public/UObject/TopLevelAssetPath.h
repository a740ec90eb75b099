#pragma once

#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"

class FArchive;
class UObject;

/** Path of an object that lies directly in a package: "/Game/Items/Ore.Ore". */
struct COREUOBJECT_API FTopLevelAssetPath
{
	FTopLevelAssetPath() = default;
	FTopLevelAssetPath(TYPE_OF_NULLPTR) {}
	FTopLevelAssetPath(FName InPackageName, FName InAssetName)
		: PackageName(InPackageName)
		, AssetName(InAssetName)
	{}
	explicit FTopLevelAssetPath(const UObject* InObject) { TrySetPath(InObject); }
	explicit FTopLevelAssetPath(const FString& Path) { TrySetPath(Path); }
	explicit FTopLevelAssetPath(const TCHAR* Path) { TrySetPath(FString(Path)); }

	FName GetPackageName() const { return PackageName; }
	FName GetAssetName() const { return AssetName; }
	bool TrySetPath(FName InPackageName, FName InAssetName);
	/** Sets the path from an object. Returns false and leaves the path empty if the object is not directly in a package. */
	bool TrySetPath(const UObject* InObject);
	/** Sets the path from a string; also accepts "Class'/Package.Asset'". */
	bool TrySetPath(const FString& Path);

	bool IsValid() const { return !PackageName.IsNone(); }
	bool IsNull() const { return PackageName.IsNone(); }
	void Reset() { *this = FTopLevelAssetPath(); }

	FString ToString() const;
	void ToString(FString& OutString) const { OutString = ToString(); }
	void AppendString(FString& Out) const;

	bool operator==(const FTopLevelAssetPath& Other) const = default;
	int32 Compare(const FTopLevelAssetPath& Other) const;
	friend uint32 GetTypeHash(const FTopLevelAssetPath& Path) { return GetTypeHash(Path.PackageName) * 31 + GetTypeHash(Path.AssetName); }
	friend COREUOBJECT_API FArchive& operator<<(FArchive& Ar, FTopLevelAssetPath& Path);

private:
	friend struct Z_FTopLevelAssetPath_Tables;

	FName PackageName;
	FName AssetName;
};
