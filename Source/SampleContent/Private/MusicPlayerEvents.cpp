/*
 * Plays the gestures of the music player and carries out each command when its gesture ends. The
 * events choose a montage and a member function of the box, and PlayMusicPlayerSequence plays the
 * one and delays the other. The montage is played wherever the event arrives, but only the machine
 * that controls the player makes the request, so it is made once.
 */
#include "MusicPlayerEvents.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Animation/AnimInstance.h"
#include "Animation/AnimMontage.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Equipment/KREquipmentBoomBox.h"
#include "Progression/KRUnlockSubsystem.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( MusicPlayerEvents )

using FMusicPlayerRequest = void ( AKRBoomBoxPlayer::* )( AKRCharacterPlayer* );

static void PlayMusicPlayerSequence( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player, const TCHAR* gesture, FMusicPlayerRequest request )
{
	UAnimMontage* const Montage = LoadObject<UAnimMontage>( nullptr, *( FString( TEXT( "/Game/Equipment/RattleBoxLooks.Montage_" ) ) + gesture ) );
	if( UAnimInstance* const Animation = box->GetMesh()->GetAnimInstance() )
	{
		Animation->Montage_Play( Montage );
	}
	if( IsValid( player ) && player->IsLocallyControlled() )
	{
		// The player may be gone before the timer fires, so he is held weakly and checked again.
		// The box needs no such check inside, because the weak lambda does not run once the box is
		// destroyed.
		const auto MakeRequest = [ box, request, Player = TWeakObjectPtr<AKRCharacterPlayer>( player ) ]
		{
			if( Player.IsValid() )
			{
				( box->*request )( Player.Get() );
			}
		};
		FTimerHandle Handle;
		// The delay is the montage's own length, so a montage of 1.5 seconds puts the request 1.5
		// seconds later. The handle is not kept: a further command does not cancel this one, and
		// both will run.
		box->GetWorldTimerManager().SetTimer( Handle, FTimerDelegate::CreateWeakLambda( box, MakeRequest ), Montage->GetPlayLength() );
	}
}

void UMusicPlayerEvents::LoadTape( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player )
{
	PlayMusicPlayerSequence( box, player, TEXT( "Tape" ), &AKRBoomBoxPlayer::LoadTapeNow );
}

void UMusicPlayerEvents::SwitchTape( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player )
{
	// The texture changes before the gesture starts, so the new tape is the one seen in it.
	box->SwitchToNextTapeTexture();
	LoadTape( box, player );
}

void UMusicPlayerEvents::Play( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player )
{
	PlayMusicPlayerSequence( box, player, TEXT( "Button" ), &AKRBoomBoxPlayer::PlayNow );
}

void UMusicPlayerEvents::Stop( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player )
{
	PlayMusicPlayerSequence( box, player, TEXT( "Button" ), &AKRBoomBoxPlayer::StopNow );
}

void UMusicPlayerEvents::PlayNextSong( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player )
{
	PlayMusicPlayerSequence( box, player, TEXT( "Button" ), &AKRBoomBoxPlayer::NextNow );
}

void UMusicPlayerEvents::PlayPreviousSong( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player )
{
	PlayMusicPlayerSequence( box, player, TEXT( "Button" ), &AKRBoomBoxPlayer::PrevNow );
}

void UMusicPlayerEvents::FireTurboBass( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player )
{
	PlayMusicPlayerSequence( box, player, TEXT( "Shake" ), &AKRBoomBoxPlayer::FireTurboBassNow );
}

void UMusicPlayerEvents::Thump( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player )
{
	UAkGameplayStatics::PostEvent( LoadObject<UAkAudioEvent>( nullptr, TEXT( "/Game/Equipment/RattleBoxLooks.Sound_Thump" ) ), box );
}

void UMusicPlayerEvents::PickUp( AKRBoomBoxPlayer* box, AKRCharacterPlayer* player, const FUseState& state )
{
	// Only the server hands over the box.
	if( player->HasAuthority() )
	{
		player->PickUpBoomBox( box );
	}
}

void UMusicPlayerEvents::ChooseNextTape( AKREquipmentBoomBox* handle )
{
	TArray<TSubclassOf<UKRTapeData>> Tapes;
	if( const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( handle->GetWorld() ) )
	{
		Unlocks->GetUnlockedTapes( Tapes );
	}
	// Without an unlock subsystem the list stays empty as well, and the tape is left as it is.
	if( !Tapes.IsEmpty() )
	{
		AKRBoomBoxPlayer* const Box = handle->GetBoomBoxPlayer();
		// Of four tapes, the last is followed by ( 3 + 1 ) % 4 = 0. A box without a listed tape
		// gives -1 and starts with the first, and a single tape is followed by itself.
		Box->BeginChangeTapeSequence( Tapes[ ( Tapes.Find( Box->GetCurrentTape() ) + 1 ) % Tapes.Num() ], handle->GetInstigatorCharacter() );
	}
}
