/*
 * Reports noises to the hearing sense of the AI. MakeNoiseOfType checks its arguments and hands
 * over to the default object of the noise class, so loudness and range come from the class and no
 * instance is made. The class name goes along as the tag of the noise.
 */
#include "AI/KRNoise.h"

#include "GameFramework/Actor.h"
#include "KRLogCategories.h"
#include "Perception/AISense_Hearing.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNoise )

void UKRNoise::MakeNoiseOfType( TSubclassOf<UKRNoise> noiseType, AActor* actor, const FVector& location )
{
	if( !IsValid( actor ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Trying to make noise for null actor using noise type: %s " ), noiseType ? *noiseType->GetName() : TEXT( "NULL" ) );
		return;
	}
	if( !noiseType )
	{
		UE_LOG( LogGame, Warning, TEXT( "Trying to make noise for \"%s\" using a null noise class. " ), *actor->GetName() );
		return;
	}
	noiseType.GetDefaultObject()->MakeNoiseForActor( actor, location );
}

void UKRNoise::MakeNoiseForActor( AActor* actor, const FVector& location ) const
{
	if( !IsValid( actor ) )
	{
		return;
	}
	// This also protects the division below from a loudness of 0. With a loudness of 2 and a range
	// of 3000, the sense is given 1500 and multiplies it back to 3000.
	if( mLoudness <= 0.f || mMaxRange <= 0.f )
	{
		UE_LOG( LogGame, Warning, TEXT( "Trying to make noise of type \"%s\" for actor \"%s\" but Loudness or Max Range is 0, so it will never be heard." ),
			*GetClass()->GetName(), *actor->GetName() );
		return;
	}
	// The sense multiplies the range by the loudness.
	UAISense_Hearing::ReportNoiseEvent( actor, location, mLoudness, actor, mMaxRange / mLoudness, GetClass()->GetFName() );
}
