#pragma once

#include "KRSubsystem.h"
#include "KRGameRulesSubsystem.generated.h"

/** Applies the rules that a session was started with. */
UCLASS()
class TESSELLARIS_API AKRGameRulesSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRGameRulesSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRGameRulesSubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
};
