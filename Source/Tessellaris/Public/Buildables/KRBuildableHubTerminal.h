#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableHubTerminal.generated.h"

class AKRBuildableTradingPost;

/** The part of the trading post at which players choose and pay for schematics. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableHubTerminal : public AKRBuildable
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** The trading post that the terminal belongs to. Its hologram sets this. */
	UPROPERTY( SaveGame, Replicated, BlueprintReadOnly, Category = "Trading Post" )
	TObjectPtr<AKRBuildableTradingPost> mTradingPost;
};
