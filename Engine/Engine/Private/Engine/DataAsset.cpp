/*
 * Derives primary asset IDs: an asset uses its class and its own name, the default object of a
 * content class its nearest native base and its package name.
 */
#include "Engine/DataAsset.h"

#include "Misc/PackageName.h"
#include "UObject/Class.h"
#include "UObject/Package.h"

FPrimaryAssetId UPrimaryDataAsset::GetPrimaryAssetId() const
{
	if (!HasAnyFlags(RF_ClassDefaultObject))
	{
		return FPrimaryAssetId(GetClass()->GetFName(), GetFName());
	}
	if (GetClass()->IsNative())
	{
		return FPrimaryAssetId();
	}
	// For a content class in /Game/Items/Sword with the native base Item, this gives Item:Sword.
	const UClass* Type = GetClass()->GetSuperClass();
	while (!Type->IsNative())
	{
		Type = Type->GetSuperClass();
	}
	return FPrimaryAssetId(Type->GetFName(), FPackageName::GetShortFName(GetOutermost()->GetFName()));
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(DataAsset)
