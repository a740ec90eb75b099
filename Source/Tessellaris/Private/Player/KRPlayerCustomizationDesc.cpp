/*
 * Answers questions about player customizations straight from the class default objects, so
 * callers pass a class and no instance is created. Each query first resolves the defaults through
 * one shared helper and picks its own fallback when that yields null. The fallbacks differ in
 * direction: the unlock and visibility checks answer true, the skin support check answers false,
 * and the others return an empty or neutral value.
 */
#include "Player/KRPlayerCustomizationDesc.h"

#include "AddOnEntitlement.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/StaticMesh.h"
#include "Equipment/KREquipment.h"
#include "Materials/MaterialInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerCustomizationDesc )

/** Returns null for a class that is null, of another kind or being destroyed. */
template<class T> static const T* GetCustomizationDefaults( TSubclassOf<T> desc ) { return IsValid( desc.Get() ) ? desc.GetDefaultObject() : nullptr; }

// Loads the entitlement on the spot if it is not in memory, which can stall the calling thread.
// Null means either that no usable class was given or that the customization names no entitlement.
UAddOnEntitlement* UKRPlayerCustomizationDesc::GetSourceDLCForCustomization( TSubclassOf<UKRPlayerCustomizationDesc> customizationDesc )
{
	const UKRPlayerCustomizationDesc* const Defaults = GetCustomizationDefaults( customizationDesc );
	return Defaults ? Defaults->mAddOnEntitlement.LoadSynchronous() : nullptr;
}

bool UKRPlayerCustomizationDesc::IsUnlockedByDefault( TSubclassOf<UKRPlayerCustomizationDesc> desc )
{
	const UKRPlayerCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	// A missing description counts as unlocked, so an empty choice is not held back.
	return !Defaults || Defaults->mIsUnlockedByDefault;
}

bool UKRPlayerCustomizationDesc::IsVisibleByDefault( TSubclassOf<UKRPlayerCustomizationDesc> desc )
{
	const UKRPlayerCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	// Follows the same rule as the unlock check: without a description the answer is true.
	return !Defaults || Defaults->mIsVisibleOnDefault;
}

UStaticMesh* UKRPlayerHelmetCustomizationDesc::GetHelmetMesh( TSubclassOf<UKRPlayerHelmetCustomizationDesc> desc )
{
	const UKRPlayerHelmetCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	return Defaults ? Defaults->mMesh.Get() : nullptr;
}

FTransform UKRPlayerHelmetCustomizationDesc::GetHelmetOffset( TSubclassOf<UKRPlayerHelmetCustomizationDesc> desc )
{
	const UKRPlayerHelmetCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	// Identity leaves a helmet where its socket puts it, so the result can be applied without a
	// check.
	return Defaults ? Defaults->mOffset : FTransform::Identity;
}

TArray<UMaterialInterface*> UKRPlayerHelmetCustomizationDesc::GetHelmetMaterialOverrides( TSubclassOf<UKRPlayerHelmetCustomizationDesc> desc )
{
	const UKRPlayerHelmetCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	// Hands out a copy of the list, so a caller can edit it without altering the defaults shared
	// by the whole class.
	return Defaults ? TArray<UMaterialInterface*>( Defaults->mMaterialOverrides ) : TArray<UMaterialInterface*>();
}

FName UKRPlayerHelmetCustomizationDesc::GetHelmetSocketName( TSubclassOf<UKRPlayerHelmetCustomizationDesc> desc )
{
	const UKRPlayerHelmetCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	return Defaults ? Defaults->SocketName : FName();
}

USkeletalMesh* UKRPlayerTrinketCustomizationDesc::GetTrinketChainMesh( TSubclassOf<UKRPlayerTrinketCustomizationDesc> desc )
{
	const UKRPlayerTrinketCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	return Defaults ? Defaults->mTrinketChainMesh.Get() : nullptr;
}

FName UKRPlayerTrinketCustomizationDesc::GetTrinketChainSocketName( TSubclassOf<UKRPlayerTrinketCustomizationDesc> desc )
{
	const UKRPlayerTrinketCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	return Defaults ? Defaults->mTrinketChainSocketName : FName();
}

UStaticMesh* UKRPlayerTrinketCustomizationDesc::GetTrinketMesh( TSubclassOf<UKRPlayerTrinketCustomizationDesc> desc )
{
	const UKRPlayerTrinketCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	return Defaults ? Defaults->mTrinketMesh.Get() : nullptr;
}

FName UKRPlayerTrinketCustomizationDesc::GetTrinketSocketName( TSubclassOf<UKRPlayerTrinketCustomizationDesc> desc )
{
	const UKRPlayerTrinketCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	return Defaults ? Defaults->mTrinketSocketName : FName();
}

// Picks the first-person or the other material list and reports the mesh names the skin expects.
// The names are the same for both views.
TArray<UMaterialInterface*> UKRPlayerEquipmentSkinCustomizationDesc::GetSkinMaterial(
	TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc> desc, bool firstPerson, TArray<FName>& out_expectedComponentNames )
{
	const UKRPlayerEquipmentSkinCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	if( !Defaults )
	{
		// The output names are left untouched here, so an array that is reused still holds its
		// earlier contents.
		return {};
	}
	out_expectedComponentNames = Defaults->MeshNames;
	return TArray<UMaterialInterface*>( firstPerson ? Defaults->mFirstPersonMaterialData : Defaults->mMaterialData );
}

bool UKRPlayerEquipmentSkinCustomizationDesc::IsSkinSupportedForEquipment(
	TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc> desc, TSubclassOf<AKREquipment> targetEquipment )
{
	const UKRPlayerEquipmentSkinCustomizationDesc* const Defaults = GetCustomizationDefaults( desc );
	// The class must match exactly; a skin for a base class does not cover its subclasses. The
	// list checked is the one for the non-first-person view, so a skin with first-person materials
	// alone is not supported.
	return Defaults && Defaults->EquipmentClass.Get() == targetEquipment.Get() && !Defaults->mMaterialData.IsEmpty();
}
