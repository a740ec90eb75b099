#include "KRGenericPendingLatentAction.h"

FGenericPendingLatentAction::FGenericPendingLatentAction( const FLatentActionInfo& latentInfo, const TCHAR* description, FUpdate update )
	: mExecutionFunction( latentInfo.ExecutionFunction )
	, mOutputLink( latentInfo.Linkage )
	, mCallbackTarget( latentInfo.CallbackTarget.Get() )
	, mDescription( description )
	, mUpdate( MoveTemp( update ) )
{}

void FGenericPendingLatentAction::UpdateOperation( FLatentResponse& response )
{
	if( !mUpdate.ExecuteIfBound( *this, response ) )
	{
		response.DoneIf( true );
	}
}

void FGenericPendingLatentAction::FinishAndTrigger( FLatentResponse& response ) const
{
	response.FinishAndTriggerIf( true, mExecutionFunction, mOutputLink, mCallbackTarget );
}
