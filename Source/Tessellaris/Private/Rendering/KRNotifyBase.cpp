#include "Rendering/KRNotifyBase.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNotifyBase )

void UKRNotifyBase::TryFireNotify( const float& distance, const float& currentTime, const float& previousTime, UKRVertexAnimatedMeshComponent* component,
	const UKRNotifyBase* notify, bool flag )
{
	const bool IsInRange = notify->MaximumDistance > distance && distance >= notify->MinimumDistance;
	if( !IsInRange && notify->MaximumDistance != 0.f )
	{
		return;
	}
	if( notify->IsInstantNotify() )
	{
		if( previousTime <= notify->NotifyTriggerTime && notify->NotifyTriggerTime <= currentTime )
		{
			notify->Fire( component, currentTime, flag );
		}
	}
	else if( currentTime > notify->EndTime )
	{
		notify->Deactivate( component );
	}
	else if( currentTime > notify->NotifyTriggerTime )
	{
		notify->Fire( component, currentTime, flag );
	}
}
