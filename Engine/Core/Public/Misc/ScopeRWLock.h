#pragma once

#include "HAL/CriticalSection.h"

/** Reads under a lock until the end of the scope. */
class FReadScopeLock
{
public:
	explicit FReadScopeLock(FRWLock& InLock)
		: Lock(InLock)
	{
		Lock.ReadLock();
	}
	~FReadScopeLock() { Lock.ReadUnlock(); }
	FReadScopeLock(const FReadScopeLock&) = delete;
	FReadScopeLock& operator=(const FReadScopeLock&) = delete;

private:
	FRWLock& Lock;
};

/** Writes under a lock until the end of the scope. */
class FWriteScopeLock
{
public:
	explicit FWriteScopeLock(FRWLock& InLock)
		: Lock(InLock)
	{
		Lock.WriteLock();
	}
	~FWriteScopeLock() { Lock.WriteUnlock(); }
	FWriteScopeLock(const FWriteScopeLock&) = delete;
	FWriteScopeLock& operator=(const FWriteScopeLock&) = delete;

private:
	FRWLock& Lock;
};

enum FRWScopeLockType
{
	SLT_ReadOnly = 0,
	SLT_Write,
};

/** Holds a lock in the way asked for. */
class FRWScopeLock
{
public:
	FRWScopeLock(FRWLock& InLock, FRWScopeLockType InType)
		: Lock(InLock)
		, Type(InType)
	{
		if (Type == SLT_ReadOnly)
		{
			Lock.ReadLock();
		}
		else
		{
			Lock.WriteLock();
		}
	}
	~FRWScopeLock()
	{
		if (Type == SLT_ReadOnly)
		{
			Lock.ReadUnlock();
		}
		else
		{
			Lock.WriteUnlock();
		}
	}
	FRWScopeLock(const FRWScopeLock&) = delete;
	FRWScopeLock& operator=(const FRWScopeLock&) = delete;

private:
	FRWLock& Lock;
	FRWScopeLockType Type;
};
