#pragma once

namespace Kovra
{
// The render lock guards gContext and everything that a frame may read. The main thread holds it from the start of a
// frame until its picture is shown; others take it briefly to fill buffers and textures. A thread that holds it may
// take it again. Waiting threads get it in turn, even if the main thread starts its next frame immediately.
//
// Any thread. Creating objects (GraphicsDevice::Create...) needs no lock.

void EnterRenderLock();

/// Does nothing if the calling thread doesn't hold the lock.
void LeaveRenderLock();

bool HoldsRenderLock();

class RenderLockScope
{
public:
    RenderLockScope() { EnterRenderLock(); }
    ~RenderLockScope() { LeaveRenderLock(); }
    RenderLockScope(const RenderLockScope &) = delete;
    RenderLockScope &operator=(const RenderLockScope &) = delete;
};
}
