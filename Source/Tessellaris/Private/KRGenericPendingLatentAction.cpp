/*
 * Runs a delegate as a latent action: UpdateOperation calls it on each update, and the delegate
 * ends the action through the response or FinishAndTrigger.
 */
#include "KRGenericPendingLatentAction.h"

FGenericPendingLatentAction::FGenericPendingLatentAction( const FLatentActionInfo& latentInfo, FUpdate update )
	: mExecutionFunction( latentInfo.ExecutionFunction )
	, mOutputLink( latentInfo.Linkage )
	, mCallbackTarget( latentInfo.CallbackTarget.Get() )
	, mUpdate( MoveTemp( update ) )
{}

void FGenericPendingLatentAction::UpdateOperation( FLatentResponse& response )
{
	if( !mUpdate.ExecuteIfBound( *this, response ) )
	{
		// Without a delegate nothing could end the action, so it finishes here without triggering
		// the output link.
		response.DoneIf( true );
	}
}

void FGenericPendingLatentAction::FinishAndTrigger( FLatentResponse& response ) const
{
	response.FinishAndTriggerIf( true, mExecutionFunction, mOutputLink, mCallbackTarget );
}
