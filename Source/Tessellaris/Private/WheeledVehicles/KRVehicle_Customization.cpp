/*
 * Keeps a vehicle's colours and skin in mCustomizationData and applies them to its meshes, either
 * as painted or as copied from the owning player. The server changes the data, applies it by
 * calling the replication handler or the apply method directly, and then pushes it to the clients,
 * which initialize and apply it in OnRep_CustomColorData. Delegates on the owner's player state,
 * bound on the server only, report new colours and a replaced player state. Painting a swatch on a
 * vehicle that had none ends the matching with the owner. The last two methods show and hide the
 * outline while a player aims.
 */
#include "WheeledVehicles/KRVehicle.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/MeshComponent.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerState.h"
#include "Rendering/KROutlineComponent.h"
#include "UI/KRHUD.h"

void AKRVehicle::InitializeCustomization()
{
	if( HasAuthority() )
	{
		// Only a vehicle without a swatch gets the default, so loaded paint survives. If the
		// vehicle matches its owner, FollowOwningPlayerState replaces this swatch with the owner's
		// colours at the end.
		if( !mCustomizationData.HasSwatch() )
		{
			mCustomizationData.SwatchDesc = GetDefaultSwatchCustomizationOverride( GetWorld() );
		}
		mCustomizationData.Initialize( AKRGameState::Get( GetWorld() ) );
		// Without this flag, ApplyCustomizationData_Native would apply the colours but leave the
		// skin alone.
		mCustomizationData.NeedsSkinUpdate = true;
	}
	OnRep_CustomColorData();

	// Bindings are not saved, so a loaded vehicle has to find its owner's colours again.
	FollowOwningPlayerState( nullptr );
}

// Prefers the swatch that the game state currently has for this vehicle's swatch group, then the
// first one in the collection of all swatches. Null is possible if neither exists.
TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> AKRVehicle::GetDefaultSwatchCustomizationOverride( const UObject* worldContext ) const
{
	const AKRGameState* const GameState = AKRGameState::Get( worldContext->GetWorld() );
	if( UClass* const Current = GameState ? GameState->GetCurrentSwatchForSwatchGroup( mSwatchGroup ).Get() : nullptr )
	{
		return Current;
	}
	const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( worldContext->GetWorld() );
	const UKRFactoryCustomizationCollection* const Swatches = Buildables
		? Buildables->GetCollectionForCustomizationClass( UKRFactoryCustomizationDescriptor_Swatch::StaticClass() ).GetDefaultObject()
		: nullptr;
	return Swatches && !Swatches->mCustomizations.IsEmpty() ? Swatches->mCustomizations[ 0 ].Get() : nullptr;
}

void AKRVehicle::SetCustomizationData_Native( const FFactoryCustomizationData& data, bool replaceAll )
{
	// Copied before the merge, because OnCustomizationDataSet has to compare the states before and
	// after it.
	const FFactoryCustomizationData Previous = mCustomizationData;
	mCustomizationData.InlineCombine( data );
	mCustomizationData.Initialize( AKRGameState::Get( GetWorld() ) );
	OnCustomizationDataSet( Previous );
	OnRep_CustomColorData();
	ForceNetUpdate();
}

void AKRVehicle::OnCustomizationDataSet( const FFactoryCustomizationData& previousData )
{
	// A vehicle in its owner's colours has its swatch cleared, so the first swatch painted on it
	// is the sign that it should stop following the owner. Changing from one swatch to another
	// leaves the matching as it is.
	if( !previousData.HasSwatch() && mCustomizationData.HasSwatch() )
	{
		SetMatchCustomizationWithPlayerState( false );
	}
}

void AKRVehicle::OnRep_CustomColorData()
{
	if( !HasAuthority() )
	{
		const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
		// On a client, the vehicle can arrive before the game state. Nothing is applied then, as
		// the data cannot be initialized yet.
		if( !GameState )
		{
			return;
		}
		mCustomizationData.Initialize( GameState );
	}
	ApplyCustomizationData_Native( mCustomizationData );
}

void AKRVehicle::ApplyCustomizationData_Native( const FFactoryCustomizationData& data )
{
	if( data.NeedsSkinUpdate )
	{
		ApplySkinData( data.SkinDesc );
	}
	ApplyMeshPrimitiveData( data );
	OnCustomizationDataApplied( data );
}

void AKRVehicle::ApplyMeshPrimitiveData( const FFactoryCustomizationData& data )
{
	UKRBlueprintFunctionLibrary::ApplyCustomizationPrimitiveData( this, data, mCustomizationData.ColorSlot );
}

void AKRVehicle::ApplySkinData( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin )
{
	const UKRFactorySkinActorData* const Skins = mFactorySkinClass.GetDefaultObject();
	if( !Skins )
	{
		return;
	}
	const FFactorySkinComponentGroup* const SkinData = skin ? Skins->mSkinToComponentGroupData.Find( skin ) : nullptr;
	// A skin that is not listed for this vehicle leaves the meshes as they are. No skin at all is
	// valid and restores the default look, gathered from the vehicle's class.
	if( skin && !SkinData )
	{
		UE_LOG( LogGame, Warning, TEXT( "Failed to apply skin desc: %s NOT FOUND in buildable %s" ), *skin->GetPathName(), *GetName() );
		return;
	}
	TArray<UMeshComponent*> Meshes;
	GetComponents( Meshes );
	UKRBlueprintFunctionLibrary::ApplySkinDataToMeshArray( Meshes, SkinData ? *SkinData : UKRFactorySkinActorData::GatherDefaultSkin( GetClass() ) );
	OnSkinCustomizationApplied( skin );
}

void AKRVehicle::OnSkinCustomizationApplied_Implementation( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin ) {}

// --- The owner's colours ---

void AKRVehicle::SetOwningPlayerState( AKRPlayerState* playerState )
{
	if( HasAuthority() && playerState != mOwningPlayerState )
	{
		AKRPlayerState* const Previous = mOwningPlayerState;
		mOwningPlayerState = playerState;
		// The engine does not call replication handlers on the server for its own changes, so this
		// is done by hand. The previous owner is passed along so that its bindings can be removed.
		OnRep_OwningPlayerState( Previous );
	}
}

void AKRVehicle::OnRep_OwningPlayerState( AKRPlayerState* previousPlayerState ) { FollowOwningPlayerState( previousPlayerState ); }

void AKRVehicle::SetMatchCustomizationWithPlayerState( bool match )
{
	if( match != mMatchCustomizationDataWithPlayerState )
	{
		mMatchCustomizationDataWithPlayerState = match;
		// The current owner is passed as the previous one too: its bindings are removed and then
		// made anew to suit the new setting. With matching off, only the one for a replaced player
		// state returns.
		FollowOwningPlayerState( mOwningPlayerState );
	}
}

// Moves the bindings from the previous player state to the current one. It may be called
// repeatedly for the same owner without binding twice.
void AKRVehicle::FollowOwningPlayerState( AKRPlayerState* previousPlayerState )
{
	if( previousPlayerState )
	{
		previousPlayerState->mOnPlayerCustomizationDataChanged.RemoveDynamic( this, &AKRVehicle::OnPlayerCustomizationDataChanged );
		previousPlayerState->mOnReplaced.RemoveAll( this );
	}
	// Clients stop here, because the owner's colours reach them through the replicated
	// customization data.
	if( !HasAuthority() || !IsValid( mOwningPlayerState ) )
	{
		return;
	}
	// AddUObject does not look for duplicates as AddUniqueDynamic does, so an older binding has to
	// go first. This one is made even without matching, so that the vehicle keeps its owner when
	// the player state is replaced.
	mOwningPlayerState->mOnReplaced.RemoveAll( this );
	mOwningPlayerState->mOnReplaced.AddUObject( this, &AKRVehicle::SetOwningPlayerState );
	if( mMatchCustomizationDataWithPlayerState )
	{
		mOwningPlayerState->mOnPlayerCustomizationDataChanged.AddUniqueDynamic( this, &AKRVehicle::OnPlayerCustomizationDataChanged );
		UpdateCustomizationDataFromPlayerState();
	}
}

void AKRVehicle::UpdateCustomizationDataFromPlayerState()
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	if( !mMatchCustomizationDataWithPlayerState || !IsValid( mOwningPlayerState ) || !GameState )
	{
		return;
	}
	const FPlayerCustomizationData& Colors = mOwningPlayerState->GetPlayerCustomizationData();
	// The owner's two colours become override colours, and slot and swatch are reset beside them.
	// Initialize has to follow these changes, since it prepares the data that is applied next.
	mCustomizationData.ColorSlot = MAX_uint8;
	mCustomizationData.SwatchDesc = nullptr;
	mCustomizationData.OverrideColorData.PrimaryColor = Colors.PrimaryColor;
	mCustomizationData.OverrideColorData.SecondaryColor = Colors.SecondaryColor;
	mCustomizationData.Initialize( GameState );
	ApplyCustomizationData_Native( mCustomizationData );
	ForceNetUpdate();
}

// --- What a player sees when he aims at the vehicle to paint it ---

void AKRVehicle::StartIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter, bool isValid )
{
	if( !mIsDismantled && byCharacter && byCharacter->GetOutline() && !AKRHUD::IsInTavriMode( *byCharacter ) )
	{
		byCharacter->GetOutline()->ShowOutline( this, isValid ? EOutlineColor::OC_HOLOGRAM : EOutlineColor::OC_RED, true, false );
	}
}

void AKRVehicle::StopIsAimedAtForColor_Implementation( AKRCharacterPlayer* byCharacter )
{
	// Unlike the start, this does not ask whether the vehicle is dismantled, so an outline shown
	// before the dismantling is still removed.
	if( byCharacter && byCharacter->GetOutline() )
	{
		byCharacter->GetOutline()->HideOutline( this );
	}
	Execute_StopIsLookedAt( this, byCharacter, FUseState() );
}
