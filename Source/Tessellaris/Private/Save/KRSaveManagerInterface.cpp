#include "Save/KRSaveManagerInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSaveManagerInterface)

void IKRSaveManagerInterface::BindOnSavesChanged( const FOnSaveManagerRefreshSaves& onRefreshSaves ) { mOnSavesChanged.Add( onRefreshSaves ); }

void IKRSaveManagerInterface::UnbindOnSavesChanged( const FOnSaveManagerRefreshSaves& onRefreshSaves ) { mOnSavesChanged.Remove( onRefreshSaves ); }
