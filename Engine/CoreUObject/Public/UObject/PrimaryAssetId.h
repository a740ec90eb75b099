#pragma once

#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"

/** The type of an asset that the asset manager lists, such as "Map". */
struct FPrimaryAssetType
{
	FPrimaryAssetType() = default;
	FPrimaryAssetType(FName InName)
		: Name(InName)
	{}
	FPrimaryAssetType(EName InName)
		: Name(InName)
	{}
	FPrimaryAssetType(const TCHAR* InName)
		: Name(InName)
	{}

	FName GetName() const { return Name; }
	operator FName() const { return Name; }
	bool IsValid() const { return !Name.IsNone(); }
	FString ToString() const { return Name.ToString(); }

	bool operator==(const FPrimaryAssetType& Other) const { return Name == Other.Name; }
	friend uint32 GetTypeHash(const FPrimaryAssetType& Type) { return GetTypeHash(Type.Name); }

private:
	FName Name;
};

/** The type and name of a primary asset, as in "Map:Start". */
struct COREUOBJECT_API FPrimaryAssetId
{
	FPrimaryAssetType PrimaryAssetType;
	FName PrimaryAssetName;

	FPrimaryAssetId() = default;
	FPrimaryAssetId(FPrimaryAssetType InType, FName InName)
		: PrimaryAssetType(InType)
		, PrimaryAssetName(InName)
	{}
	FPrimaryAssetId(const FString& TypeAndName)
		: FPrimaryAssetId(ParseTypeAndName(*TypeAndName))
	{}
	explicit FPrimaryAssetId(const TCHAR* TypeAndName)
		: FPrimaryAssetId(ParseTypeAndName(TypeAndName))
	{}

	/** Parses "Type:Name". A text without ":" gives an invalid id. */
	static FPrimaryAssetId ParseTypeAndName(const TCHAR* TypeAndName);
	bool IsValid() const { return PrimaryAssetType.IsValid() && !PrimaryAssetName.IsNone(); }
	FString ToString() const { return IsValid() ? PrimaryAssetType.ToString() + TEXT(":") + PrimaryAssetName.ToString() : FString(); }

	bool operator==(const FPrimaryAssetId& Other) const = default;
	friend uint32 GetTypeHash(const FPrimaryAssetId& Id) { return GetTypeHash(Id.PrimaryAssetType) * 31 + GetTypeHash(Id.PrimaryAssetName); }
};
