/*
 * Generates query points on a ray from each center actor, turned from its forward direction by a
 * yaw angle, and optionally on a second ray mirrored to the other side. The points are projected
 * onto the navigation data and filtered before they are stored as items.
 */
#include "AI/KREnvQueryGenerator_ForAngle.h"

#include "Components/SceneComponent.h"
#include "EnvironmentQuery/Contexts/EnvQueryContext_Querier.h"
#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREnvQueryGenerator_ForAngle )

UKREnvQueryGenerator_ForAngle::UKREnvQueryGenerator_ForAngle()
{
	mDistance.DefaultValue = 3000.f;
	mAngle.DefaultValue = 60.f;
	mStepSize.DefaultValue = 200.f;
	mGenerateMirroredPoints.DefaultValue = true;
	mCenterActor = UEnvQueryContext_Querier::StaticClass();
}

void UKREnvQueryGenerator_ForAngle::BindDataToDataProviders( FEnvQueryInstance& queryInstance ) const
{
	UObject* const Owner = queryInstance.Owner.Get();
	mDistance.BindData( Owner, queryInstance.QueryID );
	mAngle.BindData( Owner, queryInstance.QueryID );
	mStepSize.BindData( Owner, queryInstance.QueryID );
	mGenerateMirroredPoints.BindData( Owner, queryInstance.QueryID );
}

void UKREnvQueryGenerator_ForAngle::GenerateItems( FEnvQueryInstance& queryInstance ) const
{
	TArray<AActor*> Centers;
	if( !queryInstance.PrepareContext( mCenterActor, Centers ) )
	{
		return;
	}
	// Has to come before the GetValue calls, which take the query's parameters from this binding.
	BindDataToDataProviders( queryInstance );
	const float Step = mStepSize.GetValue();
	const float Angle = FMath::Clamp( mAngle.GetValue(), 1.f, 359.f );
	// Parameters can be anything, and a tiny step would give more points than anybody can use.
	constexpr float MaxSteps = 10000.f;
	// A step of 0 or less gives no points. The clamp precedes the conversion, so that a huge
	// quotient cannot overflow the integer.
	const int32 NumSteps = Step > 0.f ? FMath::FloorToInt( FMath::Clamp( mDistance.GetValue() / Step, 0.f, MaxSteps ) ) : 0;

	TArray<FNavLocation> Points;
	for( const AActor* const Center : Centers )
	{
		const USceneComponent* const Root = Center->GetRootComponent();
		const FVector Forward = Root ? Root->GetForwardVector() : Center->GetActorForwardVector();
		const auto AddRay = [ & ]( float yaw )
		{
			const FVector Direction = Forward.RotateAngleAxis( yaw, FVector::UpVector );
			// Leaves out the center itself and the last step: 3000 / 200 gives 15 steps, and so 14
			// points from 200 to 2800.
			for( int32 Index = 1; Index < NumSteps; ++Index )
			{
				Points.Add( FNavLocation( Center->GetActorLocation() + Direction * Index * Step ) );
			}
		};
		AddRay( Angle );
		if( mGenerateMirroredPoints.GetValue() )
		{
			AddRay( -Angle );
		}
	}
	ProjectAndFilterNavPoints( Points, queryInstance );
	StoreNavPoints( Points, queryInstance );
}
