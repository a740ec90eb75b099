/*
 * Carries out a player's emotes, clipboard copying and pasting, the toggling of nearby lights and
 * the throwing of railroad switches. An emote starts at once on the machine that asks for it,
 * while the request goes to the server, which passes it on to the other machines. Requests that
 * change the world run on the server, which checks what the client sent before acting. Delayed
 * work goes through one timer helper, and the emote wheel reaches the screen through the HUD of
 * whichever controller holds the body or its vehicle.
 */
#include "Character/KRCharacterPlayer.h"

#include "AbstractInstanceManager.h"
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Blueprint/UserWidget.h"
#include "Buildables/KRBuildableLightSource.h"
#include "Buildables/KRBuildableRailroadSwitchControl.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "InputActionValue.h"
#include "KRFiniteNumbers.h"
#include "KRLogCategories.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "TimerManager.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"
#include "UI/KRUISettings.h"
#include "WheeledVehicles/KRDriveablePawn.h"

/** Calls a function once after a delay, unless the actor has gone by then. A timer needs a positive time, so any other delay means the next tick. */
static void CallAfterDelay( AActor& actor, float delay, TFunction<void()> function )
{
	// The handle is dropped on return, so a later call neither replaces nor cancels an earlier
	// one. Each pending call fires on its own.
	FTimerHandle Handle;
	actor.GetWorldTimerManager().SetTimer(
		Handle, FTimerDelegate::CreateWeakLambda( &actor, MoveTemp( function ) ), FMath::Max( delay, UE_KINDA_SMALL_NUMBER ), false );
}

// The body's own controller goes first, and the vehicle's is used only while the body has none.
// The result is null without a player controller, a HUD of the right class or a valid game UI, so
// callers must test it.
UKRGameUI* AKRCharacterPlayer::GetGameUI() const
{
	// A client may have its body back before it learns that the body has left the vehicle.
	const bool IsAtTheWheel = !GetController() && IsValid( mDrivenVehicle );
	const APlayerController* const PlayerController = Cast<APlayerController>( IsAtTheWheel ? mDrivenVehicle->GetController() : GetController() );
	const AKRHUD* const HUD = PlayerController ? PlayerController->GetHUD<AKRHUD>() : nullptr;
	return HUD && IsValid( HUD->GetGameUI() ) ? HUD->GetGameUI() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Emotes

static bool IsPlayableEmote( TSubclassOf<UKREmote> emote ) { return emote && !emote->HasAnyClassFlags( CLASS_Abstract ); }

// The random number is drawn once here and travels with the request, so that every machine hands
// the same number to the emote. Both ends count: 0 and 1000 can each come up.
void AKRCharacterPlayer::PlayEmote( TSubclassOf<UKREmote> emote )
{
	constexpr int32 MaxRandomInteger = 1000;
	const int32 RandomInteger = FMath::RandRange( 0, MaxRandomInteger );
	Server_PlayEmote( emote, RandomInteger );
	StartEmote( emote, RandomInteger );
}

void AKRCharacterPlayer::Server_PlayEmote_Implementation( TSubclassOf<UKREmote> emote, int32 randomInteger )
{
	// The class comes from a client. A null or abstract one ends here, and nothing is multicast.
	if( IsPlayableEmote( emote ) )
	{
		Multicast_PlayEmote( emote, randomInteger );
	}
}

void AKRCharacterPlayer::Multicast_PlayEmote_Implementation( TSubclassOf<UKREmote> emote, int32 randomInteger )
{
	// This machine has already started the emote in PlayEmote and would otherwise start it a
	// second time.
	if( !IsLocallyControlled() )
	{
		StartEmote( emote, randomInteger );
	}
}

void AKRCharacterPlayer::StartEmote( TSubclassOf<UKREmote> emote, int32 randomInteger )
{
	// The check is repeated because PlayEmote calls this directly, without waiting for the
	// server's verdict. An abstract class cannot be instantiated.
	if( IsPlayableEmote( emote ) )
	{
		mCurrentEmote = NewObject<UKREmote>( this, emote );
		mCurrentEmote->PlayEmote( this, randomInteger );
	}
}

void AKRCharacterPlayer::PlayEmoteSFX( UAkAudioEvent* event )
{
	if( event )
	{
		// The old sound is stopped only when there is a new one to post. A null event leaves the
		// current sound playing.
		UAkGameplayStatics::StopAndDestroyComponent( mCurrentEmoteSFX );
		mCurrentEmoteSFX = UAkGameplayStatics::PostEventAttached( event, GetMesh() );
	}
}

void AKRCharacterPlayer::ClearEmoteSkelMeshComp( float delay )
{
	CallAfterDelay( *this, delay,
		[ this ]
		{
			mEmoteSkelMeshComp->SetSkeletalMesh( nullptr );
			mEmoteSkelMeshComp->SetAnimInstanceClass( nullptr );
		} );
}

void AKRCharacterPlayer::Input_EmoteWheel( const FInputActionValue& actionValue )
{
	// The wheel stays open while the key is held: a non-zero value opens it, and zero, on release,
	// closes it.
	if( actionValue.IsNonZero() )
	{
		OpenEmoteWheel();
		return;
	}
	// The body may have lost its controller to a vehicle.
	const APlayerController* const Player = IsValid( mEmoteMenuWidget ) ? mEmoteMenuWidget->GetOwningPlayer() : nullptr;
	const AKRHUD* const HUD = Player ? Player->GetHUD<AKRHUD>() : nullptr;
	if( HUD && HUD->GetGameUI() )
	{
		HUD->GetGameUI()->PopWidget( mEmoteMenuWidget );
	}
	// This is cleared even if no HUD was found, because OpenEmoteWheel refuses to open while the
	// pointer is still valid.
	mEmoteMenuWidget = nullptr;
}

void AKRCharacterPlayer::OpenEmoteWheel()
{
	if( IsValid( mEmoteMenuWidget ) || !GetKRPlayerController() || GetDisabledInputGate().mEmote || IsBuildGunEquipped() )
	{
		return;
	}
	const TSubclassOf<UKRInteractWidget> WidgetClass = GetDefault<UKRUISettings>()->mEmoteMenuWidget.LoadSynchronous();
	if( !WidgetClass )
	{
		UE_LOG( LogGame, Error, TEXT( "EmoteWheelPressed: No emote menu widget sleected in KRUISettings" ) );
		return;
	}
	// The widget is created only once there is a UI to show it. Otherwise mEmoteMenuWidget would
	// hold a widget that nobody sees, and that would block the next press.
	if( UKRGameUI* const GameUI = GetGameUI() )
	{
		mEmoteMenuWidget = CreateWidget<UKRInteractWidget>( GetKRPlayerController(), WidgetClass, TEXT( "EmoteMenuWidget" ) );
		GameUI->PushWidget( mEmoteMenuWidget );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The clipboard, lights and railroad switches

void AKRCharacterPlayer::ClipboardCopy()
{
	if( AKRPlayerState* const State = GetPlayerState<AKRPlayerState>() )
	{
		State->CopyFactoryClipboard( mBestUsableActor );
	}
}

void AKRCharacterPlayer::ClipboardPaste()
{
	if( AKRPlayerState* const State = GetPlayerState<AKRPlayerState>() )
	{
		State->PasteFactoryClipboard( mBestUsableActor );
	}
}

void AKRCharacterPlayer::Server_ToggleLightsInRadius_Implementation( float inRadius, float inDelay )
{
	// Each call keeps a timer until it fires, so a client could pile up timers that never do.
	constexpr float MaxDelay = 60.f;
	// The finite check is needed besides the comparisons, which an infinite radius or a delay of
	// minus infinity would pass. A delay over the limit drops the whole request and is not
	// shortened: 60 is accepted, 61 is not. A negative delay is allowed and means the next tick.
	if( AreNumbersFinite( inRadius, inDelay ) && inRadius > 0.f && inDelay <= MaxDelay )
	{
		CallAfterDelay( *this, inDelay, [ this, inRadius ] { ToggleLightsInRadius( inRadius ); } );
	}
}

void AKRCharacterPlayer::ToggleLightsInRadius( float radius )
{
	TArray<FOverlapResult> Overlaps;
	// The sphere is centred on where the character stands when the timer fires, not where it stood
	// at the request.
	GetWorld()->OverlapMultiByObjectType(
		Overlaps, GetActorLocation(), FQuat::Identity, FCollisionObjectQueryParams( ECC_WorldStatic ), FCollisionShape::MakeSphere( radius ) );

	// A light may overlap with several of its meshes, and must be toggled only once.
	TSet<AKRBuildableLightSource*> Lights;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		FInstanceHandle Instance;
		// An instanced mesh belongs to the instance manager, so the overlap is first resolved to
		// the actor that owns the instance. If it is no such instance, the overlapped actor itself
		// is used.
		AActor* const Actor = AAbstractInstanceManager::ResolveOverlap( Overlap, Instance ) ? Instance.GetOwner() : Overlap.GetActor();
		if( AKRBuildableLightSource* const Light = Cast<AKRBuildableLightSource>( Actor ) )
		{
			Lights.Add( Light );
		}
	}
	for( AKRBuildableLightSource* const Light : Lights )
	{
		// Each light is flipped by itself, so a mixed group stays mixed: on, on, off becomes off,
		// off, on.
		Light->SetLightEnabled( !Light->IsLightEnabled() );
	}
}

// A false result here would disconnect the client, so a switch that cannot be used is ignored in
// the implementation instead.
bool AKRCharacterPlayer::Server_ToggleSwitchControl_Validate( AKRBuildableRailroadSwitchControl* switchControl ) { return true; }

void AKRCharacterPlayer::Server_ToggleSwitchControl_Implementation( AKRBuildableRailroadSwitchControl* switchControl )
{
	// A client can also name a class default object.
	if( IsValid( switchControl ) && switchControl->HasActorBegunPlay() && !switchControl->GetIsDismantled() )
	{
		switchControl->ToggleSwitchPosition();
	}
}
