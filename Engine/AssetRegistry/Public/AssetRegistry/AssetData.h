#pragma once

#include "Containers/Map.h"
#include "UObject/Object.h"
#include "UObject/Package.h"
#include "UObject/PrimaryAssetId.h"
#include "UObject/SoftObjectPath.h"
#include "UObject/TopLevelAssetPath.h"

/** The values that the asset registry stores for an asset. */
class FAssetDataTagMap : public TMap<FName, FString>
{
public:
	bool ContainsKeyValue(FName Key, const FString& Value) const
	{
		const FString* const Found = Find(Key);
		return Found && Found->Equals(Value, ESearchCase::IgnoreCase);
	}
};

/** What the registry knows of an asset or a content class without loading it. */
struct ENGINE_API FAssetData
{
	FName PackageName; // such as "/Game/Items/Ore"
	FName PackagePath; // such as "/Game/Items"
	FName AssetName; // such as "Ore"; a class ends with "_C"
	FTopLevelAssetPath AssetClassPath;
	FAssetDataTagMap TagsAndValues;
	uint32 PackageFlags = 0;

	FAssetData() = default;
	FAssetData(FName InPackageName, FName InAssetName, const FTopLevelAssetPath& InClassPath);
	explicit FAssetData(const UObject* InAsset);

	bool IsValid() const { return !PackageName.IsNone() && !AssetName.IsNone(); }
	/** Returns false, because assets that were moved leave no redirectors here. */
	bool IsRedirector() const { return false; }

	FString GetObjectPathString() const { return PackageName.ToString() + TEXT(".") + AssetName.ToString(); }
	FSoftObjectPath ToSoftObjectPath() const { return FSoftObjectPath(FTopLevelAssetPath(PackageName, AssetName)); }
	FSoftObjectPath GetSoftObjectPath() const { return ToSoftObjectPath(); }
	/** Returns the path of the class and that of the asset, separated by a space. */
	FString GetFullName() const { return AssetClassPath.ToString() + TEXT(" ") + GetObjectPathString(); }

	/** Returns the class of the asset, and loads it if necessary. */
	UClass* GetClass() const;
	bool IsInstanceOf(const UClass* BaseClass) const;
	/** Returns the asset, and loads it if necessary. */
	UObject* GetAsset() const;
	UObject* FastGetAsset(bool bLoad = false) const;

	bool GetTagValue(FName InTagName, FString& OutTagValue) const;
	FString GetTagValueRef(FName InTagName) const;
	template<class T> T GetTagValueRef(FName InTagName) const { return T(GetTagValueRef(InTagName)); }

	/** Reads the id from the tags, or else asks the class. Returns an invalid id if the asset has none. */
	FPrimaryAssetId GetPrimaryAssetId() const;

	bool operator==(const FAssetData& Other) const { return PackageName == Other.PackageName && AssetName == Other.AssetName; }
	friend uint32 GetTypeHash(const FAssetData& Data) { return GetTypeHash(Data.PackageName) * 31 + GetTypeHash(Data.AssetName); }
};

/** The names of the tags of content classes. The values of these tags have the form Class'Path'. */
struct ENGINE_API FBlueprintTags
{
	static const FName GeneratedClassPath; // the path of the class itself
	static const FName ParentClassPath;
	static const FName NativeParentClassPath; // the path of the nearest native base class
};
