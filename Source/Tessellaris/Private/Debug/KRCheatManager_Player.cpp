/*
 * Carries out the cheats for the player: items, flying, health, possession of characters, the
 * intro sequence and the settings kept in the player state. Most methods first look up the
 * caller's character, pawn, controller or player state, and do nothing if it is missing. Stacks
 * for the main inventory go through MakeRoomForStack, which enlarges it when needed, whereas
 * single items and uploads must fit into the space that is there. Customization changes copy the
 * whole data set, replace one field and write the set back, so the other fields survive.
 */
#include "Algo/AllOf.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Components/CapsuleComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "Debug/KRCheatHelpers.h"
#include "Debug/KRCheatManager.h"
#include "Engine/DamageEvents.h"
#include "Engine/Engine.h"
#include "EngineUtils.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRFiniteNumbers.h"
#include "KRLogCategories.h"
#include "LevelSequenceActor.h"
#include "LevelSequencePlayer.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStartingPod.h"
#include "Resources/KRItemDescriptor.h"

// ---------------------------------------------------------------------------------------------------------------------
// Items

namespace
{
	/** Adds slots until the whole stack fits. Returns false, and leaves the size as it was, if the inventory does not take the stack. */
	bool MakeRoomForStack( UKRInventoryComponent& inventory, const FInventoryStack& stack )
	{
		if( !stack.HasItems() )
		{
			return false;
		}
		const int32 OldSize = inventory.GetSizeLinear();
		// The upper limit is the old size plus the slots the stack needs when it finds no free
		// space at all. With 20 slots and a stack that needs 1, the sizes 20 and 21 are tried. If
		// 21 is not enough either, space is not the problem, and the old size is restored.
		const int32 MaxSize = OldSize + UKRInventoryLibrary::GetMinNumSlotsForItems( { stack } );
		while( !inventory.HasEnoughSpaceForStack( stack ) )
		{
			if( inventory.GetSizeLinear() >= MaxSize )
			{
				inventory.Resize( OldSize );
				return false;
			}
			// Growing by one slot at a time uses up free slots first: a stack that needs 3 slots
			// and finds 2 of them free adds just 1.
			inventory.Resize( inventory.GetSizeLinear() + 1 );
		}
		return true;
	}

	FInventoryStack MakeFullStack( TSubclassOf<UKRItemDescriptor> resource )
	{
		return FInventoryStack( UKRItemDescriptor::GetStackSize( resource ), resource );
	}
}

void UKRCheatManager::Server_GiveItemStacks_Implementation( AKRCharacterPlayer* character, TSubclassOf<UKRItemDescriptor> resource, int32 numberOfStacks )
{
	// Both checks must come before the character is dereferenced and before the stack size is
	// asked from the item class.
	if( !IsInWorld( character ) || !KRCheats::IsConcrete( resource ) )
	{
		return;
	}
	const FInventoryStack Stack = MakeFullStack( resource );
	// Room is made for one stack at a time, right before it is added. The first refusal ends the
	// loop, and the stacks added until then stay. A limited number of zero or less gives nothing.
	for( int32 Left = KRCheats::LimitNum( numberOfStacks ); Left > 0 && MakeRoomForStack( *character->GetInventory(), Stack ); --Left )
	{
		character->GetInventory()->AddStack( Stack );
	}
}

void UKRCheatManager::Server_GiveItemsSingle_Implementation( AKRCharacterPlayer* character, TSubclassOf<UKRItemDescriptor> resource, int32 numberOfItems )
{
	const FInventoryStack Stack( numberOfItems, resource );
	// All or nothing: the inventory is not enlarged here, and if the whole stack has no space, no
	// part of it is added.
	if( IsInWorld( character ) && KRCheats::IsConcrete( resource ) && character->GetInventory()->HasEnoughSpaceForStack( Stack ) )
	{
		character->GetInventory()->AddStack( Stack );
	}
}

void UKRCheatManager::Server_GiveUploadItemStack_Implementation( AKRCharacterPlayer* character, TSubclassOf<UKRItemDescriptor> resource )
{
	if( !IsInWorld( character ) || !KRCheats::IsConcrete( resource ) )
	{
		return;
	}
	const FInventoryStack Stack = MakeFullStack( resource );
	if( character->GetUploadInventory()->HasEnoughSpaceForStack( Stack ) )
	{
		character->GetUploadInventory()->AddStack( Stack );
	}
}

void UKRCheatManager::Server_ClearInventory_Implementation()
{
	if( const AKRCharacterPlayer* const Character = GetCharacter() )
	{
		Character->GetInventory()->Empty();
	}
}

void UKRCheatManager::Server_CollectAllCrates_Implementation()
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	if( !Character )
	{
		return;
	}
	UKRInventoryComponent& Inventory = *Character->GetInventory();
	for( const AKRCrate* const Crate : TActorRange<AKRCrate>( GetWorld() ) )
	{
		UKRInventoryComponent* const Contents = Crate->GetInventory();
		// A crate without an inventory is skipped by the null test in the loop condition.
		for( int32 Index = 0; Contents && Index < Contents->GetSizeLinear(); ++Index )
		{
			// The stack is copied, because the slot it comes from is emptied below.
			const FInventoryStack Stack = Contents->GetStackFromIndex( Index );
			// A stack that the inventory refuses stays in its crate, and the loop goes on with the
			// next slot.
			if( Stack.HasItems() && MakeRoomForStack( Inventory, Stack ) )
			{
				Inventory.AddStack( Stack );
				// The slot is emptied after the stack has been added, so the items are not lost on
				// the way.
				Contents->RemoveAllFromIndex( Index, &Inventory );
			}
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Flying

void UKRCheatManager::PlayerFly( bool flyModeEnabled )
{
	if( AKRCharacterPlayer* const Character = GetCharacter() )
	{
		flyModeEnabled ? Character->ClientCheatFly() : Character->ClientCheatWalk();
	}
}

bool UKRCheatManager::PlayerFly_Get()
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	return Character && Character->CheatToggleFlyModeIsActive();
}

void UKRCheatManager::Server_PlayerAllFly_Implementation( bool flyModeEnabled )
{
	// The flag is kept for the getter side and later readers, while the loop switches the
	// characters that are controlled now.
	GCheatPlayerAllFly = flyModeEnabled;
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		const AKRPlayerController* const Controller = Cast<AKRPlayerController>( It->Get() );
		// Controllers that have no pawn, or whose pawn is not a player character, are passed over.
		AKRCharacterPlayer* const Character = Controller ? Cast<AKRCharacterPlayer>( Controller->GetPawn() ) : nullptr;
		if( Character && flyModeEnabled )
		{
			Character->ClientCheatFly();
		}
		else if( Character )
		{
			Character->Server_CheatWalk(); // The flight ends here even if the client does not agree.
			Character->ClientCheatWalk();
		}
	}
}

void UKRCheatManager::PlayerNoClipModeOnFly( bool ghostMode )
{
	if( AKRCharacterPlayer* const Character = GetCharacter() )
	{
		Character->CheatSetGhostFly( ghostMode );
	}
}

bool UKRCheatManager::PlayerNoClipModeOnFly_Get()
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	return Character && Character->CheatToggleGhostFlyIsActive();
}

// ---------------------------------------------------------------------------------------------------------------------
// Health

void UKRCheatManager::GodMode( bool enabled ) { Server_GodMode( enabled ); }

void UKRCheatManager::Server_GodMode_Implementation( bool enabled )
{
	if( APawn* const Pawn = GetPawn() )
	{
		// God mode is the inverse of the engine's flag for taking damage. The flag belongs to the
		// pawn, so a pawn possessed later has its own setting, and GodMode_Get reports that one.
		Pawn->SetCanBeDamaged( !enabled );
	}
}

bool UKRCheatManager::GodMode_Get() const
{
	const APawn* const Pawn = GetPawn();
	return Pawn && !Pawn->CanBeDamaged();
}

void UKRCheatManager::Server_SetMaxHealth_Implementation( float newMaxHealth )
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	// Zero and negative maximums are rejected along with NaN and infinity.
	if( Character && AreNumbersFinite( newMaxHealth ) && newMaxHealth > 0.f )
	{
		Character->GetHealthComponent()->SetMaxHealth( newMaxHealth );
		// The maximum is set first, so that the heal works with the new limit. Healing by the
		// whole maximum is enough from any health of zero or more.
		Character->GetHealthComponent()->Heal( newMaxHealth );
	}
}

void UKRCheatManager::Server_Heal_Implementation()
{
	if( const AKRCharacterPlayer* const Character = GetCharacter() )
	{
		Character->GetHealthComponent()->Heal( Character->GetHealthComponent()->GetMaxHealth() );
	}
}

void UKRCheatManager::Server_DamageSelf_Implementation( float damage )
{
	APawn* const Pawn = GetPawn();
	if( Pawn && AreNumbersFinite( damage ) )
	{
		// The damage takes the usual engine path, with the caller as instigator and the pawn
		// itself as causer. Server_Die instead calls Kill on the health component.
		Pawn->TakeDamage( damage, FDamageEvent( UKRDamageType::StaticClass() ), GetCaller(), Pawn );
	}
}

void UKRCheatManager::Server_Die_Implementation()
{
	if( const AKRCharacterPlayer* const Character = GetCharacter() )
	{
		Character->GetHealthComponent()->Kill();
	}
}

void UKRCheatManager::Server_ReviveSelf_Implementation()
{
	// A character that is alive and well is left alone, so the cheat does not serve as a heal.
	if( AKRCharacterPlayer* const Character = GetCharacter(); Character && !Character->IsAliveAndWell() )
	{
		Character->RevivePlayerWithFullHealth();
	}
}

void UKRCheatManager::Server_RagdollSelf_Implementation()
{
	if( AKRCharacterPlayer* const Character = GetCharacter() )
	{
		Character->RagdollCharacter( true );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Bodies

void UKRCheatManager::DestroyPawn()
{
	const APlayerController* const Controller = GetOuterAPlayerController();
	// The cast gives null both without a pawn and for a pawn that is no character, so the second
	// message below covers both cases.
	AKRCharacterBase* const Character = Controller ? Cast<AKRCharacterBase>( Controller->GetPawn() ) : nullptr;
	if( !Controller )
	{
		UE_LOG( LogCheatManager, Log, TEXT( "Failed to destroy pawn as you have no PlayerController as outer" ) );
	}
	else if( !Character )
	{
		UE_LOG( LogCheatManager, Log, TEXT( "Failed to destroy pawn as you have no character controlled" ) );
	}
	else
	{
		Character->Destroy();
	}
}

void UKRCheatManager::Server_StopPossessingCharacter_Implementation()
{
	if( AKRPlayerController* const Caller = GetCaller() )
	{
		// The character is not destroyed. It stays in the world and can be taken over again with
		// Server_PossessCharacterAtIndex.
		Caller->UnPossess();
	}
}

void UKRCheatManager::Server_PossessCharacterAtIndex_Implementation( int32 characterIndex )
{
	TArray<AKRCharacterPlayer*> Characters;
	for( AKRCharacterPlayer* const Character : TActorRange<AKRCharacterPlayer>( GetWorld() ) )
	{
		Characters.Add( Character );
	}
	// The index counts the characters in the order the actor iterator yields them, starting at 0.
	// The same number can therefore mean another character once some have come or gone.
	if( AKRPlayerController* const Caller = GetCaller(); Caller && Characters.IsValidIndex( characterIndex ) )
	{
		// This has to precede the possession, so that a character in a vehicle is released from it
		// before the caller takes control.
		KRCheats::TakeOutOfVehicle( *Characters[ characterIndex ] );
		Caller->Possess( Characters[ characterIndex ] );
	}
}

void UKRCheatManager::Server_BringAllUnpossessedPawnsHere_Implementation()
{
	const AKRCharacterPlayer* const Caller = GetCharacter();
	if( !Caller )
	{
		return;
	}
	const double Spacing = Caller->GetCapsuleComponent()->GetScaledCapsuleHalfHeight();
	FVector Location = Caller->GetActorLocation();
	for( AKRCharacterPlayer* const Character : TActorRange<AKRCharacterPlayer>( GetWorld() ) )
	{
		if( KRCheats::IsAbandoned( *Character ) )
		{
			KRCheats::TakeOutOfVehicle( *Character );
			// Twice the half height is one full capsule, so the characters are stacked above the
			// caller without overlapping if they are equally tall. With a half height of 90 and
			// the caller at Z 100, they are placed at 280, 460 and so on. Raising the location
			// before its use keeps the first one out of the caller.
			Location.Z += 2.0 * Spacing;
			Character->SetActorLocation( Location );
		}
	}
}

void UKRCheatManager::UpdatePlayerNametags()
{
	for( AKRCharacterPlayer* const Character : TActorRange<AKRCharacterPlayer>( GetWorld() ) )
	{
		Character->UpdatePlayerNameWidget();
	}
}

void UKRCheatManager::FastForwardIntroSequence( float SecondsToFastForward )
{
	const AKRCharacterPlayer* const Character = GetCharacter();
	// Each link of this chain may be missing, and a null is passed along to the single test of
	// SequencePlayer below.
	const AKRStartingPod* const Pod = Character ? Character->mIntroSequenceStartingPod.Get() : nullptr;
	const ALevelSequenceActor* const Sequence = Pod ? Pod->GetLevelSequenceActor() : nullptr;
	ULevelSequencePlayer* const SequencePlayer = Sequence ? Sequence->GetSequencePlayer() : nullptr;
	if( SequencePlayer && FMath::IsFinite( SecondsToFastForward ) )
	{
		// The time is relative to the current position: at 12 s, a value of 5 leads to 17 s, and a
		// negative value goes back.
		const float Time = float( SequencePlayer->GetCurrentTime().AsSeconds() ) + SecondsToFastForward;
		// Jump moves straight to the new time without triggering the events in between.
		SequencePlayer->SetPlaybackPosition( FMovieSceneSequencePlaybackParams( Time, EUpdatePositionMethod::Jump ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The player state

void UKRCheatManager::SetPlayerCustomizationColor( const FString& hex, FLinearColor FPlayerCustomizationData::* color ) const
{
	AKRPlayerState* const State = GetCallersPlayerState();
	const FString Digits = hex.StartsWith( TEXT( "#" ) ) ? hex.RightChop( 1 ) : hex;
	// FColor::FromHex gives zeros for text it can't use, which would replace the player's color,
	// so the text is checked first. One leading # is dropped; "#f80" leaves three digits and is
	// read as ff8800, while "ff88" is rejected for its length.
	const bool IsColor = ( Digits.Len() == 3 || Digits.Len() == 6 || Digits.Len() == 8 ) && Algo::AllOf( Digits, FChar::IsHexDigit );
	if( State && IsColor )
	{
		FPlayerCustomizationData Data = State->GetPlayerCustomizationData();
		// The member pointer selects the field, which lets the three color cheats share this
		// method. The digits are taken as sRGB and stored as linear color.
		Data.*color = FLinearColor::FromSRGBColor( FColor::FromHex( Digits ) );
		State->SetPlayerCustomizationData( Data );
	}
}

void UKRCheatManager::SetPlayerPrimaryCustomizationColor( FString NewColorHex )
{
	SetPlayerCustomizationColor( NewColorHex, &FPlayerCustomizationData::PrimaryColor );
}

void UKRCheatManager::SetPlayerSecondaryCustomizationColor( FString NewColorHex )
{
	SetPlayerCustomizationColor( NewColorHex, &FPlayerCustomizationData::SecondaryColor );
}

void UKRCheatManager::SetPlayerDetailCustomizationColor( FString NewColorHex )
{
	SetPlayerCustomizationColor( NewColorHex, &FPlayerCustomizationData::DetailColor );
}

void UKRCheatManager::SetPlayerCustomizationHelmetDesc( TSubclassOf<UKRPlayerHelmetCustomizationDesc> NewHelmetDesc )
{
	if( AKRPlayerState* const State = GetCallersPlayerState() )
	{
		FPlayerCustomizationData Data = State->GetPlayerCustomizationData();
		// A null class is passed on too, and DumpPlayerCustomizationData has a separate line for
		// it.
		Data.HelmetCustomizationDesc = NewHelmetDesc;
		State->SetPlayerCustomizationData( Data );
	}
}

void UKRCheatManager::DumpPlayerCustomizationData()
{
	const AKRPlayerState* const State = GetCallersPlayerState();
	if( !State )
	{
		return;
	}
	// A newer message is shown above the older ones, so the title comes last.
	const auto Show = []( int32 key, const FColor& color, const FString& text ) { GEngine->AddOnScreenDebugMessage( key, 10.f, color, text ); };
	const auto ShowColor = [ &Show ]( int32 key, const TCHAR* name, const FLinearColor& linearColor )
	{
		// Converts back to sRGB, the inverse of the step in SetPlayerCustomizationColor, so the
		// printed digits match those that were entered.
		const FColor Color = linearColor.ToFColorSRGB();
		Show( key, Color, FString::Printf( TEXT( "- %s Color: #%02x%02x%02x" ), name, Color.R, Color.G, Color.B ) );
	};
	const FPlayerCustomizationData& Data = State->GetPlayerCustomizationData();
	if( Data.HelmetCustomizationDesc )
	{
		// Every line has a fixed key, so a second call within the 10 seconds replaces the lines on
		// the screen and does not add a second set.
		Show( 229485505, FColor::Cyan, FString::Printf( TEXT( "- Helmet class: %s" ), *Data.HelmetCustomizationDesc->GetName() ) );
	}
	ShowColor( 229485506, TEXT( "Detail" ), Data.DetailColor );
	ShowColor( 229485507, TEXT( "Secondary" ), Data.SecondaryColor );
	ShowColor( 229485508, TEXT( "Primary" ), Data.PrimaryColor );
	Show( 229485509, FColor::Cyan, TEXT( "Player Customization Data: " ) );
	if( !Data.HelmetCustomizationDesc )
	{
		Show( 229485505, FColor::Cyan, TEXT( "- Helmet class: NONE" ) );
	}
}

void UKRCheatManager::SetCreatureHostility( EPlayerHostilityMode hostility )
{
	AKRPlayerState* const State = GetCallersPlayerState();
	// An enum parameter can carry a number beyond its named values, so anything above
	// PHM_Retaliate is ignored.
	if( State && hostility <= EPlayerHostilityMode::PHM_Retaliate )
	{
		State->SetCreatureHostility( hostility );
	}
}

void UKRCheatManager::Server_PromoteToServerAdmin_Implementation( bool promote )
{
	if( AKRPlayerController* const Caller = GetCaller() )
	{
		Caller->ClientMessage( TEXT( "Not available in Shipping builds" ) );
	}
}

void UKRCheatManager::DumpHotbarShortcuts()
{
	if( const AKRPlayerState* const State = GetCallersPlayerState() )
	{
		State->DumpHotbars();
	}
}
