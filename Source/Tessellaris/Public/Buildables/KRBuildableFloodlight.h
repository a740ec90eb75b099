#pragma once

#include "Buildables/KRBuildableLightSource.h"
#include "KRBuildableFloodlight.generated.h"

/** A light whose fixture is tilted when it is placed. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableFloodlight : public AKRBuildableLightSource
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	/** Sets the pitch of the fixture, limited to 0 to 60 degrees. Call it before the floodlight begins play. */
	void SetFixtureAngle( int32 angle );
	int32 GetFixtureAngle() const { return mFixtureAngle; }

	/** The name of the scene component that is tilted. */
	static const FName FIXTURE_COMPONENT_NAME;

private:
	UPROPERTY( EditDefaultsOnly, SaveGame, Replicated, Category = "Power" )
	int32 mFixtureAngle = 0;
};
