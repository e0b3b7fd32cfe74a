// What no first screen has a use for. It is fetched as soon as that stands, so that dialogs open without a network too.
import { defineCustomElement as defineAlert } from '@ionic/core/components/ion-alert.js';
import { defineCustomElement as defineLoading } from '@ionic/core/components/ion-loading.js';
import { defineCustomElement as defineModal } from '@ionic/core/components/ion-modal.js';
import { defineCustomElement as defineToast } from '@ionic/core/components/ion-toast.js';
import '../network/file-store';

for (const define of [defineAlert, defineLoading, defineModal, defineToast]) define();
