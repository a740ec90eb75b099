/*
 * Changes the player's colours and equipment skins and tells listeners about them. A client sends
 * the new data to the server and applies it at once; the server's handler calls the same setter,
 * which repeats the checks there. A change to one skin is made on a copy of the whole data and
 * goes through that same setter.
 */
#include "Player/KRPlayerState.h"

#include "Equipment/KREquipment.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "KRFiniteNumbers.h"

static int32 FindSkinIndex( const FPlayerCustomizationData& data, TSubclassOf<AKREquipment> equipmentType )
{
	// An entry holds a skin without naming its equipment, so the match asks each skin whether it
	// suits the type. The first that does wins.
	return data.EquipmentCustomizationDesc.IndexOfByPredicate( [ equipmentType ]( TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc> skin )
		{ return UKRPlayerEquipmentSkinCustomizationDesc::IsSkinSupportedForEquipment( skin, equipmentType ); } );
}

void AKRPlayerState::SetPlayerCustomizationData( const FPlayerCustomizationData& newCustomizationData )
{
	if( !HasAuthority() )
	{
		Server_SetPlayerCustomizationData( newCustomizationData );
	}
	// Data that fails is dropped whole and the old data stays. A new skin that would take the list
	// past MaxPreferenceEntries therefore changes nothing.
	if( newCustomizationData.EquipmentCustomizationDesc.Num() <= MaxPreferenceEntries
		&& AreNumbersFinite( newCustomizationData.PrimaryColor, newCustomizationData.SecondaryColor, newCustomizationData.DetailColor ) )
	{
		mPlayerCustomizationData = newCustomizationData;
		ForceNetUpdate();
		OnRep_PlayerCustomizationData();
	}
}

void AKRPlayerState::Server_SetPlayerCustomizationData_Implementation( const FPlayerCustomizationData& newCustomizationData )
{
	SetPlayerCustomizationData( newCustomizationData );
}

void AKRPlayerState::OnRep_PlayerCustomizationData() { mOnPlayerCustomizationDataChanged.Broadcast( mPlayerCustomizationData ); }

TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc> AKRPlayerState::GetCurrentSkinDescForEquipment( TSubclassOf<AKREquipment> equipmentType ) const
{
	const int32 Index = FindSkinIndex( mPlayerCustomizationData, equipmentType );
	return Index != INDEX_NONE ? mPlayerCustomizationData.EquipmentCustomizationDesc[ Index ].Get() : nullptr;
}

void AKRPlayerState::SetPlayerEquipmentCustomizationData(
	TSubclassOf<AKREquipment> equipmentType, TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc> newSkin )
{
	FPlayerCustomizationData Data = mPlayerCustomizationData;
	if( const int32 Index = FindSkinIndex( Data, equipmentType ); Index != INDEX_NONE )
	{
		Data.EquipmentCustomizationDesc[ Index ] = newSkin;
	}
	else
	{
		Data.EquipmentCustomizationDesc.Add( newSkin );
	}
	// With skins [A, B] and null given for B's equipment, the list becomes [A, null] and then [A].
	// If no skin matched, the null just added goes again.
	Data.EquipmentCustomizationDesc.Remove( nullptr ); // Taking a skin off leaves no entry.
	SetPlayerCustomizationData( Data );
}

void AKRPlayerState::SetPlayerCustomizationSlotData( const FFactoryCustomizationColorSlot& customColorData )
{
	if( !HasAuthority() )
	{
		Server_SetPlayerCustomizationSlotData( customColorData );
	}
	if( AreNumbersFinite( customColorData.PrimaryColor, customColorData.SecondaryColor ) )
	{
		mCustomColorData = customColorData;
	}
}

void AKRPlayerState::Server_SetPlayerCustomizationSlotData_Implementation( const FFactoryCustomizationColorSlot& customColorData )
{
	SetPlayerCustomizationSlotData( customColorData );
}
