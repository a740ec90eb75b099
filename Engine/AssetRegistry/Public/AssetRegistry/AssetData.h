#pragma once

#include "Containers/Map.h"
#include "UObject/Object.h"
#include "UObject/Package.h"
#include "UObject/PrimaryAssetId.h"
#include "UObject/SoftObjectPath.h"
#include "UObject/TopLevelAssetPath.h"

/** Values that the asset registry knows of an asset. */
class FAssetDataTagMap : public TMap<FName, FString>
{
public:
	bool ContainsKeyValue(FName Key, const FString& Value) const
	{
		const FString* const Found = Find(Key);
		return Found && Found->Equals(Value, ESearchCase::IgnoreCase);
	}
};

/** What is known of an asset, or of a content class, without loading it. */
struct ENGINE_API FAssetData
{
	FName PackageName; // "/Game/Items/Ore"
	FName PackagePath; // "/Game/Items"
	FName AssetName; // "Ore_C" of a class
	FTopLevelAssetPath AssetClassPath;
	FAssetDataTagMap TagsAndValues;
	uint32 PackageFlags = 0;

	FAssetData() = default;
	FAssetData(FName InPackageName, FName InAssetName, const FTopLevelAssetPath& InClassPath);
	explicit FAssetData(const UObject* InAsset);

	bool IsValid() const { return !PackageName.IsNone() && !AssetName.IsNone(); }
	/** Assets do not leave redirectors behind. */
	bool IsRedirector() const { return false; }

	FString GetObjectPathString() const { return PackageName.ToString() + TEXT(".") + AssetName.ToString(); }
	FSoftObjectPath ToSoftObjectPath() const { return FSoftObjectPath(FTopLevelAssetPath(PackageName, AssetName)); }
	FSoftObjectPath GetSoftObjectPath() const { return ToSoftObjectPath(); }
	/** "Class Path" */
	FString GetFullName() const { return AssetClassPath.ToString() + TEXT(" ") + GetObjectPathString(); }

	/** The class of the asset, loaded if need be. */
	UClass* GetClass() const;
	bool IsInstanceOf(const UClass* BaseClass) const;
	/** The asset, loaded if need be. */
	UObject* GetAsset() const;
	UObject* FastGetAsset(bool bLoad = false) const;

	bool GetTagValue(FName InTagName, FString& OutTagValue) const;
	FString GetTagValueRef(FName InTagName) const;
	template<class T> T GetTagValueRef(FName InTagName) const { return T(GetTagValueRef(InTagName)); }

	/** By tags, or by asking the class. None if the asset has no such id. */
	FPrimaryAssetId GetPrimaryAssetId() const;

	bool operator==(const FAssetData& Other) const { return PackageName == Other.PackageName && AssetName == Other.AssetName; }
	friend uint32 GetTypeHash(const FAssetData& Data) { return GetTypeHash(Data.PackageName) * 31 + GetTypeHash(Data.AssetName); }
};

/** Names of the tags of content classes. Their values are written Class'Path'. */
struct ENGINE_API FBlueprintTags
{
	static const FName GeneratedClassPath; // the class itself
	static const FName ParentClassPath;
	static const FName NativeParentClassPath; // the nearest base that is not content
};
