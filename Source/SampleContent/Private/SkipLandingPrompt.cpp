/*
 * Lets the player hold a key to skip the intro while the prompt is on screen. Construction binds
 * the key to the tutorial manager and adds the mapping context, destruction takes the context
 * away, and the prompt removes itself once skipping is no longer possible.
 */
#include "SkipLandingPrompt.h"

#include "EnhancedInputComponent.h"
#include "InputMappingContext.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRTutorialIntroManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( SkipLandingPrompt )

void USkipLandingPrompt::NativeConstruct()
{
	Super::NativeConstruct();
	AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>();
	AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() );
	if( !Player || !Tutorial )
	{
		return;
	}
	// A widget can be constructed again after being removed and added back, and the unique binding
	// prevents a second callback.
	Tutorial->mOnIntroSequenceStateUpdated.AddUniqueDynamic( this, &USkipLandingPrompt::OnIntroSequenceStateUpdated );
	if( !InputComponent )
	{
		InitializeInputComponent();
	}
	if( UEnhancedInputComponent* const Input = Cast<UEnhancedInputComponent>( InputComponent ) )
	{
		// Holding the action starts the skip, and releasing it cancels.
		Input->BindAction( mSkipAction, ETriggerEvent::Triggered, Tutorial, &AKRTutorialIntroManager::StartSkipIntroSequence );
		Input->BindAction( mSkipAction, ETriggerEvent::Completed, Tutorial, &AKRTutorialIntroManager::CancelSkipIntroSequence );
	}
	// One above the player's own priority lets these keys win over the usual ones.
	Player->SetMappingContextBound( mMappingContext, true, Player->GetMappingContextPriority() + 1 );
}

void USkipLandingPrompt::NativeDestruct()
{
	if( AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>() )
	{
		Player->SetMappingContextBound( mMappingContext, false, 0 );
	}
	Super::NativeDestruct();
}

void USkipLandingPrompt::OnIntroSequenceStateUpdated()
{
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() );
	if( !Tutorial || !Tutorial->GetCanSkipTutorial() )
	{
		RemoveFromParent();
	}
}
