#pragma once

#include "CoreMinimal.h"
#include "Engine/LatentActionManager.h"
#include "LatentActions.h"

/** A latent action that calls a delegate once in each frame, until the delegate ends it. Without a bound delegate, it ends without firing. */
class TESSELLARIS_API FGenericPendingLatentAction : public FPendingLatentAction
{
public:
	DECLARE_DELEGATE_TwoParams( FUpdate, FGenericPendingLatentAction& /* action */, FLatentResponse& /* response */ );

	FGenericPendingLatentAction( const FLatentActionInfo& latentInfo, FUpdate update );

	void UpdateOperation( FLatentResponse& response ) override;

	/** Ends the action and resumes the script that started it. */
	void FinishAndTrigger( FLatentResponse& response ) const;

private:
	FName mExecutionFunction;
	int32 mOutputLink;
	TWeakObjectPtr<UObject> mCallbackTarget;
	FUpdate mUpdate;
};
