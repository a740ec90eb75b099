#include "PipeSledge.h"

#include "Input/KREnhancedInputComponent.h"
#include "KRGameplayTags.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( PipeSledge )

void APipeSledge::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( !HasActiveDriver() )
	{
		ClearSplineAndSupport();
	}
	else if( !IsReadyToBuild() && !mIsMoving )
	{
		SetupSplineAndSupport();
	}
}

void APipeSledge::AddInputBindings( UInputComponent* inputComponent )
{
	Super::AddInputBindings( inputComponent );
	if( UKREnhancedInputComponent* const Input = Cast<UKREnhancedInputComponent>( inputComponent ) )
	{
		Input->BindActionByTag( FKRGameplayTags::Input.PlayerActions_PrimaryFire, ETriggerEvent::Started, this, &APipeSledge::Input_Build );
		Input->BindActionByTag( FKRGameplayTags::Input.PlayerActions_SecondaryFire, ETriggerEvent::Started, this, &APipeSledge::Input_Move );
	}
}
