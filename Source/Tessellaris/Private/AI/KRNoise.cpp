#include "AI/KRNoise.h"

#include "GameFramework/Actor.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNoise )

FOnNoiseMade UKRNoise::OnNoiseMade;

void UKRNoise::MakeNoiseOfType( TSubclassOf<UKRNoise> noiseClass, AActor* instigator, const FVector& location )
{
	if( !IsValid( instigator ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Trying to make noise for null actor using noise type: %s " ), *GetNameSafe( noiseClass ) );
		return;
	}
	if( !noiseClass )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s tried to make a noise without a noise type." ), *instigator->GetName() );
		return;
	}
	OnNoiseMade.Broadcast( noiseClass, instigator, location );
}
