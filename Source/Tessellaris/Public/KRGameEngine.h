#pragma once

#include "Engine/GameEngine.h"
#include "KREngineCommon.h"
#include "KRGameEngine.generated.h"

/** The engine object of the game's process. */
UCLASS( config=Engine )
class TESSELLARIS_API UKRGameEngine : public UGameEngine
{
	GENERATED_BODY()

public:
	void Init( IEngineLoop* InEngineLoop ) override;
	void Start() override;
	void PreExit() override;
	bool Exec( UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar ) override;
	void Tick( float DeltaSeconds, bool bIdleMode ) override;
	bool LoadMap( FWorldContext& WorldContext, FURL URL, UPendingNetGame* Pending, FString& Error ) override;

	/** Returns whether the command line, or else the player's saved settings, select the legacy conveyor renderer. */
	static bool IsLegacyConveyorRendererChosen();

protected:
	UPROPERTY()
	FKREngineCommon mEngineCommonImp;
};
