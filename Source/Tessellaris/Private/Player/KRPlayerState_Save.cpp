#include "Player/KRPlayerState.h"

#include "Character/KRCharacterPlayer.h"
#include "KRLogCategories.h"
#include "OnlineSubsystemNames.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveSystem.h"

/** Before this save version, the content class of the player state kept the shopping list. */
static constexpr int32 ShoppingListComponentSaveVersion = 36;

/** Returns the account data for a decimal id: the bytes of the number. */
static TArray<uint8> MakeAccountDataFromDecimalId( const FString& id )
{
	const uint64 Number = FCString::Strtoui64( *id, nullptr, 10 );
	return TArray<uint8>( reinterpret_cast<const uint8*>( &Number ), sizeof( Number ) );
}

/** Returns the account data for one or two hexadecimal ids: one flag for each id that is present, and then the ids. Returns none for a short text. */
static TArray<uint8> MakeAccountDataFromHexIds( const FString& ids )
{
	constexpr int32 DigitsPerId = 32;
	constexpr int32 BytesPerId = DigitsPerId / 2;
	if( ids.Len() < DigitsPerId )
	{
		return {};
	}
	const int32 NumIds = ids.Len() == 2 * DigitsPerId + 1 ? 2 : 1;
	TArray<uint8> Data;
	Data.SetNumZeroed( 1 + NumIds * BytesPerId );
	for( int32 Index = 0; Index < NumIds; ++Index )
	{
		Data[ 0 ] |= uint8( 1 << Index );
		if( !FString::ToHexBlob( ids.Mid( Index * ( DigitsPerId + 1 ), DigitsPerId ), &Data[ 1 + Index * BytesPerId ], BytesPerId ) )
		{
			return {};
		}
	}
	return Data;
}

/** Returns an invalid account id if the old id cannot be converted. */
static UE::Online::FAccountId ConvertToAccountId( const FUniqueNetIdRepl& oldId )
{
	using namespace UE::Online;
	if( oldId.GetType() == STEAM_SUBSYSTEM )
	{
		return FOnlineIdRegistryRegistry::Get().ToAccountId( EOnlineServices::Steam, MakeAccountDataFromDecimalId( oldId.ToString() ) );
	}
	if( oldId.GetType() == EOS_SUBSYSTEM || oldId.GetType() == MCP_SUBSYSTEM )
	{
		return FOnlineIdRegistryRegistry::Get().ToAccountId( EOnlineServices::Epic, MakeAccountDataFromHexIds( oldId.ToString() ) );
	}
	UE_LOG( LogGame, Error,
		TEXT(
			"Encountered unknown V1 unique player id of type %s with value '%s'. Cannot convert to V2 id so this player state will become unreachable. The id will be preserved in it's current form." ),
		*oldId.GetType().ToString(), *oldId.ToString() );
	return FAccountId();
}

bool AKRPlayerState::ShouldSave_Implementation() const
{
	// The character of a cinematic is not saved, and his driver would make him another player state after the load.
	const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( GetInstigator() );
	return !UKRSaveSystem::mIsUsingBundledSaves && !( Character && Character->IsCinematicControlled() );
}

void AKRPlayerState::Serialize( FArchive& Ar )
{
	Ar.UsingCustomVersion( FSaveCustomVersion::GUID );
	Super::Serialize( Ar );
	if( !Ar.IsSaveGame() )
	{
		return;
	}
	FUniqueNetIdRepl Id = GetUniqueId();
	Ar << Id;
	// Saving runs on workers, which must not change the actor.
	if( Ar.IsLoading() && !Ar.IsError() )
	{
		SetUniqueId( Id );
	}
}

void AKRPlayerState::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	const AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( mOwnedPawn );
	if( IsValid( Body ) && !Execute_ShouldSave( Body ) )
	{
		Swap( mOwnedPawn, mUnsavedPawn );
	}
}

void AKRPlayerState::PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	if( mUnsavedPawn )
	{
		Swap( mOwnedPawn, mUnsavedPawn );
	}
}

void AKRPlayerState::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// The load has counted every saved player as active and given him a slot. He gets the smallest free one when he returns.
	mSlotNum = INDEX_NONE;
	RepairLoadedHotbars();
	if( const TOptional<int32> NumSlots = GetNumPawnInventorySlots() )
	{
		mNumObservedInventorySlots = FMath::Min( mNumObservedInventorySlots, *NumSlots );
	}
	if( !IsValid( mShoppingListComponent ) )
	{
		// The saved reference did not resolve, but the constructor has made the component in any case.
		mShoppingListComponent = FindComponentByClass<UKRShoppingListComponent>();
	}
	if( saveVersion < ShoppingListComponentSaveVersion )
	{
		mShoppingListComponent->MigrateShoppingList( GetAndClearShoppingListForMigration() );
	}
	mPlayerRules.HasInitialized = true;
	ConvertLoadedUniqueId();
}

void AKRPlayerState::ConvertLoadedUniqueId()
{
	if( GetUniqueId().IsValid() && GetUniqueId().IsV1() )
	{
		if( const UE::Online::FAccountId AccountId = ConvertToAccountId( GetUniqueId() ); AccountId.IsValid() )
		{
			SetUniqueId( FUniqueNetIdRepl( AccountId ) );
		}
	}
	if( GetUniqueId().IsV2() && mClientIdentityInfo.IsEmpty() )
	{
		mClientIdentityInfo.AddAccountId( GetUniqueId().GetV2() );
	}
}
